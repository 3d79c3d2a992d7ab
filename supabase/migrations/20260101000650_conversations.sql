-- Conversations and who belongs to them: direct ones between two members, and groups.

create table public.conversations (
  id uuid primary key default gen_random_uuid(),
  type text not null check (type in ('dm', 'group')),
  name text check (char_length(name) between 1 and 30),
  owner_id uuid references public.profiles (id) on delete set null,
  avatar_path text,
  visibility text not null default 'private' check (visibility in ('private', 'public')),
  join_policy text not null default 'approval' check (join_policy in ('approval', 'open')),
  description text check (char_length(description) <= 200),
  featured boolean not null default false,
  dm_key text unique,
  -- The number of accepted members, kept by triggers. The directory of public groups is sorted by
  -- it.
  member_count integer not null default 0,
  updated_at timestamptz not null default clock_timestamp(),
  created_at timestamptz not null default now(),
  check ((type = 'dm') = (dm_key is not null)),
  check (type = 'group' or (name is null and owner_id is null))
);

create index on public.conversations (updated_at desc, id desc);
create index on public.conversations (type, visibility);
create index on public.conversations (owner_id);
create index on public.conversations (featured desc, member_count desc, id)
  where type = 'group' and visibility = 'public';

-- All members of a conversation can read these columns.
create table public.conversation_members (
  conversation_id uuid not null references public.conversations (id) on delete cascade,
  user_id uuid not null references public.profiles (id) on delete cascade,
  role text not null default 'member' check (role in ('owner', 'member')),
  accepted_at timestamptz,
  joined_at timestamptz not null default clock_timestamp(),
  last_read_id bigint,
  primary key (conversation_id, user_id)
);

create index on public.conversation_members (user_id);

-- Who sees what ---------------------------------------------------------------------------------

-- The conversations that the caller is a member of or invited to.
create function private.my_conversation_ids() returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(conversation_id), '{}')
  from public.conversation_members
  where user_id = auth.uid()
$$;
grant execute on function private.my_conversation_ids() to authenticated;

-- The conversations that the caller is a member of, without invitations.
create function private.my_chat_ids() returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(conversation_id), '{}')
  from public.conversation_members
  where user_id = auth.uid() and accepted_at is not null
$$;
grant execute on function private.my_chat_ids() to authenticated;

-- Whether the caller is a member of this conversation, not just invited.
create function private.is_chat_member(p_conversation uuid) returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (
    select from public.conversation_members
    where conversation_id = p_conversation and user_id = auth.uid() and accepted_at is not null
  )
$$;
grant execute on function private.is_chat_member(uuid) to authenticated;

select private.protect_table('public.conversations');
select private.protect_table('public.conversation_members');

create policy read on public.conversations for select to authenticated
  using (id = any ((select private.my_conversation_ids())::uuid[]));

create policy read on public.conversation_members for select to authenticated
  using (conversation_id = any ((select private.my_conversation_ids())::uuid[]));
create policy mark_read on public.conversation_members for update to authenticated
  using (user_id = (select auth.uid()));

grant select on public.conversations, public.conversation_members to authenticated;
grant update (last_read_id) on public.conversation_members to authenticated;

-- Joining and leaving ---------------------------------------------------------------------------

-- Trigger: keeps the newer read marker, because a second device may send an older one.
create function private.keep_newest_read_marker() returns trigger
language plpgsql set search_path = '' as $$
begin
  new.last_read_id := greatest(old.last_read_id, new.last_read_id);
  return new;
end
$$;
create trigger keep_newest_read_marker before update of last_read_id on public.conversation_members
  for each row execute function private.keep_newest_read_marker();

-- Trigger: counts the members who accepted.
create function private.count_conversation_members() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  update public.conversations set member_count = member_count + 1 where id = new.conversation_id;
  return null;
end
$$;
create trigger count_new_member after insert on public.conversation_members
  for each row when (new.accepted_at is not null)
  execute function private.count_conversation_members();
create trigger count_accepted_invitation after update of accepted_at on public.conversation_members
  for each row when (old.accepted_at is null and new.accepted_at is not null)
  execute function private.count_conversation_members();

-- Trigger: runs when a member leaves, is removed or deletes the account. A conversation without
-- members is deleted. If the owner of a group left, the member who joined first becomes the owner.
create function private.settle_conversation_after_leaving() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_heir uuid;
begin
  -- `for update` would also wait for every message that is being inserted, in a busy room forever.
  perform from public.conversations where id = old.conversation_id for no key update;
  if not found then
    return null;
  end if;

  select user_id into v_heir from public.conversation_members
  where conversation_id = old.conversation_id and accepted_at is not null
  order by joined_at, user_id
  limit 1;
  if not found then
    delete from public.conversations where id = old.conversation_id;
    return null;
  end if;

  if old.accepted_at is not null then
    update public.conversations set member_count = member_count - 1 where id = old.conversation_id;
  end if;
  if old.role = 'owner' then
    update public.conversations set owner_id = v_heir where id = old.conversation_id;
    update public.conversation_members set role = 'owner'
    where conversation_id = old.conversation_id and user_id = v_heir;
  end if;
  return null;
end
$$;
create trigger settle_conversation_after_leaving after delete on public.conversation_members
  for each row execute function private.settle_conversation_after_leaving();
