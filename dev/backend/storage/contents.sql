-- The contents of the files. They are in the database, too, so that one folder holds all data.
create schema if not exists storage_contents;

create table if not exists storage_contents.files (
  object_id uuid primary key references storage.objects (id) on delete cascade,
  bytes bytea not null
);

-- Called with the role of the uploader, right after the RLS policies have allowed the object's row.
-- Bytes are passed as base64, which the embedded database handles many times faster than bytea.
create or replace function storage_contents.write(p_bucket text, p_name text, p_base64 text)
returns uuid language sql security definer set search_path = '' as $$
  insert into storage_contents.files (object_id, bytes)
  select id, decode(p_base64, 'base64') from storage.objects where bucket_id = p_bucket and name = p_name
  returning object_id
$$;

grant usage on schema storage_contents to anon, authenticated, service_role;
grant execute on function storage_contents.write(text, text, text)
  to anon, authenticated, service_role;
