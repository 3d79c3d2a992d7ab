-- The hosted service reads changes from the write-ahead log. The embedded database has no reader
-- for it, so triggers on the published tables announce the keys of changed rows instead.
create schema if not exists realtime_capture;

-- Postgres merges identical notifications of one transaction, so each gets a number.
create sequence if not exists realtime_capture.notices;

create or replace function realtime_capture.announce() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_new jsonb := case when tg_op <> 'DELETE' then to_jsonb(new) end;
  v_old jsonb := case when tg_op <> 'INSERT' then to_jsonb(old) end;
begin
  -- The arguments are the names of the key columns.
  perform pg_notify('row_changes', jsonb_build_object(
    'number', nextval('realtime_capture.notices'),
    'schema', tg_table_schema,
    'table', tg_table_name,
    'type', tg_op,
    'key', (select jsonb_object_agg(k, v_new -> k) from unnest(tg_argv) k where v_new is not null),
    'old_key', (select jsonb_object_agg(k, v_old -> k) from unnest(tg_argv) k where v_old is not null)
  )::text);
  return null;
end
$$;

do $$
declare
  v_table record;
begin
  for v_table in
    select p.schemaname, p.tablename, string_agg(quote_literal(a.attname), ', ') as key
      from pg_publication_tables p
      join pg_index i
        on i.indrelid = format('%I.%I', p.schemaname, p.tablename)::regclass and i.indisprimary
      join pg_attribute a on a.attrelid = i.indrelid and a.attnum = any (i.indkey)
     where p.pubname = 'supabase_realtime'
     group by p.schemaname, p.tablename
  loop
    execute format(
      'create or replace trigger realtime_capture after insert or update or delete on %I.%I
         for each row execute function realtime_capture.announce(%s)',
      v_table.schemaname, v_table.tablename, v_table.key
    );
  end loop;
end
$$;
