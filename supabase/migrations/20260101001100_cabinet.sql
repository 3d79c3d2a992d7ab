-- The room layout that a member's devices sync. The backend stores and compares it, but never
-- interprets it. The app pauses its sync on unexpected errors, so both functions return a status
-- instead of raising an error.

create table private.cabinet_layouts (
  user_id uuid primary key references public.profiles (id) on delete cascade,
  revision bigint not null,
  payload jsonb not null,
  schema_version smallint not null check (schema_version in (1, 2)),
  payload_hash text not null,
  updated_at timestamptz not null default now()
);

-- The result of each write, by its id. The app repeats a write with the same id until it gets a
-- response.
create table private.cabinet_layout_writes (
  user_id uuid not null references public.profiles (id) on delete cascade,
  write_id text not null,
  request_hash text not null,
  revision bigint not null,
  payload_hash text not null,
  created_at timestamptz not null default now(),
  primary key (user_id, write_id)
);
create index on private.cabinet_layout_writes (created_at);

-- Deletes writes that are too old to be repeated.
create function private.drop_old_cabinet_writes() returns void
language sql security definer set search_path = '' as $$
  delete from private.cabinet_layout_writes where created_at < now() - interval '30 days'
$$;
insert into private.due_jobs (name, every) values ('drop_old_cabinet_writes', '1 day');

-- A response about the stored layout, which may be null. Revisions are sent as strings.
create function private.cabinet_answer(
  p_status text, p_layout private.cabinet_layouts, p_more jsonb default '{}'
) returns jsonb
language sql stable set search_path = '' as $$
  select jsonb_build_object(
    'status', p_status, 'revision', coalesce((p_layout).revision, 0)::text
  ) || case when (p_layout).revision is null then '{}' else jsonb_build_object(
    'payload_hash', (p_layout).payload_hash, 'updated_at', (p_layout).updated_at
  ) end || p_more
$$;

-- Whether a text is a revision: up to 19 digits without a leading zero.
create function private.is_cabinet_revision(p_revision text) returns boolean
language sql immutable set search_path = '' as $$
  select coalesce(p_revision ~ '^(?:0|[1-9][0-9]{0,18})$', false)
$$;

-- Counts a call of the caller. Returns the refusal if sync is off or there are too many calls, else
-- null.
create function private.cabinet_refusal(p_layout private.cabinet_layouts) returns jsonb
language plpgsql set search_path = '' as $$
declare
  v_calls integer;
begin
  if private.setting('cabinet_sync') = 'off' then
    return private.cabinet_answer('disabled', p_layout);
  end if;
  insert into private.write_counts as counted (user_id, kind, minute)
  values (auth.uid(), 'cabinet', date_trunc('minute', now()))
  on conflict (user_id, kind, minute) do update set n = counted.n + 1
  returning n into v_calls;
  if v_calls > 60 then
    return private.cabinet_answer('rate_limited', p_layout, jsonb_build_object(
      'retry_after_seconds', ceil(60 - extract(second from now()))
    ));
  end if;
  return null;
end
$$;

-- Returns the caller's layout, unless the app has this revision already.
create function public.get_cabinet_layout(
  p_known_revision text, p_supported_schema_version integer
) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_layout private.cabinet_layouts;
  v_refusal jsonb;
begin
  perform private.assert_member();
  select * into v_layout from private.cabinet_layouts where user_id = auth.uid();
  v_refusal := private.cabinet_refusal(v_layout);
  return case
    when v_refusal is not null then v_refusal
    when coalesce(p_supported_schema_version, 0) < 1
      or not private.is_cabinet_revision(coalesce(p_known_revision, '0'))
    then private.cabinet_answer('invalid_request', v_layout)
    when v_layout.revision is null then private.cabinet_answer('empty', v_layout)
    when v_layout.revision::text = p_known_revision
    then private.cabinet_answer('unchanged', v_layout)
    when v_layout.schema_version > p_supported_schema_version
    then private.cabinet_answer('update_required', v_layout)
    else private.cabinet_answer(
      'snapshot', v_layout, jsonb_build_object('payload', v_layout.payload)
    )
  end;
end
$$;
grant execute on function public.get_cabinet_layout(text, integer) to authenticated;

-- Parses a payload. Returns null if it is invalid or too large.
create function private.cabinet_payload(p_json text) returns jsonb
language plpgsql immutable set search_path = '' as $$
declare
  v_payload jsonb;
begin
  if octet_length(p_json) > 131072 then
    return null;
  end if;
  v_payload := p_json::jsonb;
  return case
    when v_payload -> 'codec' = '"B1"'
      and v_payload -> 'schemaVersion' in ('1', '2')
      and jsonb_typeof(v_payload -> 'layout') = 'object'
      and jsonb_typeof(v_payload -> 'environment') = 'object'
    then v_payload
  end;
exception when others then
  -- Not JSON, or JSON that jsonb can't store.
  return null;
end
$$;

create function private.sha256_hex(p_text text) returns text
language sql immutable set search_path = '' as $$
  select encode(sha256(convert_to(p_text, 'UTF8')), 'hex')
$$;

-- Stores the caller's layout, unless another device has changed it since the expected revision.
create function public.save_cabinet_layout(
  p_expected_revision text, p_write_id text, p_payload_json text, p_intent text
) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_payload constant jsonb := private.cabinet_payload(p_payload_json);
  v_hash constant text := private.sha256_hex(v_payload::text);
  v_request_hash constant text := private.sha256_hex(p_intent || ':' || p_payload_json);
  v_write_id constant jsonb := jsonb_build_object('write_id', p_write_id);
  v_layout private.cabinet_layouts;
  v_write private.cabinet_layout_writes;
  v_refusal jsonb;
  v_status text := 'no_change';
begin
  perform private.assert_member();
  -- One device at a time.
  perform from public.profiles where id = auth.uid() for no key update;
  select * into v_layout from private.cabinet_layouts where user_id = auth.uid();
  v_refusal := private.cabinet_refusal(v_layout);
  if v_refusal is not null then
    return v_refusal;
  end if;

  if not private.is_cabinet_revision(p_expected_revision)
    or coalesce(char_length(p_write_id), 0) not between 1 and 100
    or p_intent is null or p_intent not in ('save', 'clear')
    or v_payload is null
  then
    return private.cabinet_answer('invalid_request', v_layout);
  end if;

  select * into v_write from private.cabinet_layout_writes
  where user_id = auth.uid() and write_id = p_write_id;
  if v_write.request_hash = v_request_hash then
    -- The revision of that write, not the latest one: with the latest, the app would never load a
    -- layout that another device has stored since.
    return v_write_id || jsonb_build_object(
      'status', 'duplicate', 'revision', v_write.revision::text,
      'payload_hash', v_write.payload_hash, 'updated_at', v_write.created_at
    );
  elsif v_write.write_id is not null then
    return private.cabinet_answer('write_id_reused', v_layout);
  elsif coalesce(v_layout.revision, 0)::text <> p_expected_revision then
    return private.cabinet_answer('conflict', v_layout);
  end if;

  if v_layout.payload is distinct from v_payload then
    v_status := 'saved';
    insert into private.cabinet_layouts as stored (
      user_id, revision, payload, schema_version, payload_hash
    )
    values (auth.uid(), 1, v_payload, (v_payload -> 'schemaVersion')::smallint, v_hash)
    on conflict (user_id) do update set
      revision = stored.revision + 1,
      payload = excluded.payload,
      schema_version = excluded.schema_version,
      payload_hash = excluded.payload_hash,
      updated_at = now()
    returning * into v_layout;
  end if;
  insert into private.cabinet_layout_writes (
    user_id, write_id, request_hash, revision, payload_hash
  )
  values (auth.uid(), p_write_id, v_request_hash, v_layout.revision, v_layout.payload_hash);
  return private.cabinet_answer(v_status, v_layout, v_write_id);
end
$$;
grant execute on function public.save_cabinet_layout(text, text, text, text) to authenticated;
