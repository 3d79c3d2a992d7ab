-- Messages, their photos and pins, direct conversations and the inbox.

-- Messages --------------------------------------------------------------------------------------

create table public.chat_messages (
  id bigint generated always as identity primary key,
  conversation_id uuid not null references public.conversations (id) on delete cascade,
  sender_id uuid not null references public.profiles (id) on delete cascade,
  body text not null check (char_length(body) between 1 and 2000 and body ~ '\S'),
  post_id uuid references public.posts (id) on delete set null,
  listing_id uuid references public.listings (id) on delete set null,
  wanted_id uuid references public.wanted_posts (id) on delete set null,
  auction_id uuid references public.auctions (id) on delete set null,
  reply_to_id bigint references public.chat_messages (id) on delete set null,
  image_path text,
  image_w integer check (image_w > 0),
  image_h integer check (image_h > 0),
  -- Chosen by the app, so that a message that is sent again after a lost response fails as a
  -- duplicate.
  send_key uuid,
  recalled_at timestamptz,
  edited_at timestamptz,
  created_at timestamptz not null default now(),
  unique (conversation_id, id),
  unique (sender_id, send_key),
  check (num_nonnulls(post_id, listing_id, wanted_id, auction_id) <= 1),
  -- All members of the conversation can read this photo, so it must be one of the sender's own.
  check (starts_with(image_path, sender_id::text || '/') and char_length(image_path) <= 200)
);

create index on public.chat_messages (conversation_id, id desc);
create index on public.chat_messages (conversation_id, sender_id);
create index on public.chat_messages (post_id) where post_id is not null;
create index on public.chat_messages (listing_id) where listing_id is not null;
create index on public.chat_messages (wanted_id) where wanted_id is not null;
create index on public.chat_messages (auction_id) where auction_id is not null;
create index on public.chat_messages (reply_to_id) where reply_to_id is not null;
create index on public.chat_messages (image_path) where image_path is not null;

-- Whether the caller may write in this conversation: as a member, without a block between the two
-- members of a direct conversation, and only in reply to a message of the same conversation.
create function private.can_post(p_conversation uuid, p_reply_to bigint) returns boolean
language sql stable security definer set search_path = '' as $$
  select private.is_chat_member(p_conversation)
    and not exists (
      select from public.conversations c
      join public.conversation_members m on m.conversation_id = c.id and m.user_id <> auth.uid()
      where c.id = p_conversation and c.type = 'dm'
        and private.blocked_between(auth.uid(), m.user_id)
    )
    and (p_reply_to is null or exists (
      select from public.chat_messages where id = p_reply_to and conversation_id = p_conversation
    ))
$$;
grant execute on function private.can_post(uuid, bigint) to authenticated;

select private.protect_table('public.chat_messages');

create policy read on public.chat_messages for select to authenticated
  using (conversation_id = any ((select private.my_chat_ids())::uuid[]));
create policy send on public.chat_messages for insert to authenticated
  with check (
    sender_id = (select auth.uid()) and private.can_post(conversation_id, reply_to_id)
  );

grant select on public.chat_messages to authenticated;
grant insert (
  conversation_id, sender_id, body, post_id, listing_id, wanted_id, auction_id, reply_to_id,
  image_path, image_w, image_h, send_key
) on public.chat_messages to authenticated;

create trigger guard_write before insert on public.chat_messages
  for each row execute function private.guard_write('message');

-- Trigger: moves the conversation to the top of the inbox and queues pushes to the other members.
create function private.deliver_chat_message() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_type text;
begin
  update public.conversations set updated_at = clock_timestamp()
  where id = new.conversation_id
  returning type into v_type;

  perform private.queue_push(
    array(
      select user_id from public.conversation_members
      where conversation_id = new.conversation_id
        and accepted_at is not null
        and user_id <> new.sender_id
        and not private.blocked_between(user_id, new.sender_id)
    ),
    'chat',
    jsonb_build_object('conversation_id', new.conversation_id, 'message_id', new.id),
    v_type
  );
  return null;
end
$$;
create trigger deliver after insert on public.chat_messages
  for each row execute function private.deliver_chat_message();

-- Open rooms show a changed row exactly as realtime sends it, so every event must have all columns.
alter table public.chat_messages replica identity full;
alter publication supabase_realtime add table public.chat_messages;
-- The app needs no events of deletions. They come by the thousands, when a group or an account is
-- deleted, and all members' new messages would have to wait behind them.
alter publication supabase_realtime set (publish = 'insert, update');

-- Recalls a message of the caller. Its text and photo are removed for good, because quotes and pins
-- show them too.
create function public.recall_chat_message(p_msg_id bigint) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform private.assert_member();
  update public.chat_messages set
    recalled_at = coalesce(recalled_at, now()),
    body = '訊息已收回',
    image_path = null, image_w = null, image_h = null,
    post_id = null, listing_id = null, wanted_id = null, auction_id = null, reply_to_id = null
  where id = p_msg_id and sender_id = auth.uid();
  if not found then
    raise exception 'message not found' using errcode = '42501';
  end if;
end
$$;
grant execute on function public.recall_chat_message(bigint) to authenticated;

-- Changes the caller's own text message, if the caller may still write in the conversation.
create function public.edit_chat_message(p_msg_id bigint, p_body text) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_body text := private.trimmed(p_body);
begin
  perform private.assert_can_write('message');
  if v_body is null or char_length(v_body) > 2000 then
    raise exception 'message must be 1-2000 characters' using errcode = '22023';
  end if;
  update public.chat_messages set body = v_body, edited_at = now()
  where id = p_msg_id and sender_id = auth.uid()
    and recalled_at is null
    and num_nonnulls(image_path, post_id::text, listing_id::text, wanted_id::text) = 0
    and private.can_post(conversation_id, null);
  if not found then
    raise exception 'message not found' using errcode = '42501';
  end if;
end
$$;
grant execute on function public.edit_chat_message(bigint, text) to authenticated;

-- Photos of messages ----------------------------------------------------------------------------

-- Whether this photo belongs to a message in one of the caller's conversations.
create function private.sees_chat_image(p_path text) returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (
    select from public.chat_messages
    where image_path = p_path and private.is_chat_member(conversation_id)
  )
$$;
grant execute on function private.sees_chat_image(text) to authenticated;

-- Listing a folder checks every file of the bucket, for which the function is too slow: members list
-- only their own files.
create policy chat_members_select on storage.objects for select to authenticated
  using (
    bucket_id = 'chat-images'
    and (select coalesce(current_setting('storage.operation', true), '')) not like '%.object.list%'
    and private.sees_chat_image(name)
  );

-- Pins ------------------------------------------------------------------------------------------

create table public.conversation_pins (
  id bigint generated always as identity primary key,
  conversation_id uuid not null references public.conversations (id) on delete cascade,
  message_id bigint not null,
  pinned_by uuid references public.profiles (id) on delete set null,
  created_at timestamptz not null default now(),
  unique (conversation_id, message_id),
  -- Two columns, so that a pin can't refer to a message of another conversation. The app's selects
  -- use the name of this constraint.
  constraint conversation_pins_message_id_fkey foreign key (conversation_id, message_id)
    references public.chat_messages (conversation_id, id) on delete cascade
);

create index on public.conversation_pins (conversation_id, created_at desc, id desc);
create index on public.conversation_pins (pinned_by);

select private.protect_table('public.conversation_pins');

create policy read on public.conversation_pins for select to authenticated
  using (conversation_id = any ((select private.my_chat_ids())::uuid[]));
create policy pin on public.conversation_pins for insert to authenticated
  with check (
    pinned_by = (select auth.uid())
    and conversation_id = any ((select private.my_chat_ids())::uuid[])
  );
create policy unpin on public.conversation_pins for delete to authenticated
  using (conversation_id = any ((select private.my_chat_ids())::uuid[]));

grant select, delete on public.conversation_pins to authenticated;
grant insert (conversation_id, message_id, pinned_by) on public.conversation_pins to authenticated;
create trigger refuse_banned before insert on public.conversation_pins
  for each row execute function private.refuse_banned();

-- Direct conversations --------------------------------------------------------------------------

-- Returns the direct conversation between the caller and another member. Creates it if there is
-- none.
create function private.open_dm(p_other uuid) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v_key text := least(auth.uid(), p_other)::text || ':' || greatest(auth.uid(), p_other)::text;
  v_id uuid;
begin
  if private.blocked_between(auth.uid(), p_other) then
    raise exception 'blocked';
  end if;
  if p_other = auth.uid() or not exists (select from public.profiles where id = p_other) then
    raise exception 'no such member to write to' using errcode = '22023';
  end if;

  select id into v_id from public.conversations where dm_key = v_key;
  if found then
    return v_id;
  end if;

  perform private.assert_can_write('dm');
  insert into public.conversations (type, dm_key) values ('dm', v_key)
  on conflict (dm_key) do nothing
  returning id into v_id;
  if v_id is null then
    select id into strict v_id from public.conversations where dm_key = v_key;
    return v_id;
  end if;
  insert into public.conversation_members (conversation_id, user_id, accepted_at)
  values (v_id, auth.uid(), now()), (v_id, p_other, now());
  return v_id;
end
$$;

-- Returns the caller's direct conversation with another member, always the same one.
create function public.create_dm(p_other uuid) returns uuid
language plpgsql security definer set search_path = '' as $$
begin
  perform private.assert_member();
  return private.open_dm(p_other);
end
$$;
grant execute on function public.create_dm(uuid) to authenticated;

-- The caller's conversation with the official account.
create function public.open_official_dm() returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v_official text := private.setting('official_account_id');
begin
  perform private.assert_member();
  if v_official is null then
    raise exception '尚未設定官方帳號（admin_config.official_account_id）';
  end if;
  if not exists (select from public.profiles where id::text = v_official) then
    raise exception '尚未設定官方帳號，或官方帳號不存在';
  end if;
  return private.open_dm(v_official::uuid);
end
$$;
grant execute on function public.open_official_dm() to authenticated;

-- Inbox -----------------------------------------------------------------------------------------

-- Whether somebody else wrote in a conversation after the caller's read marker.
create function private.has_unread(p_conversation uuid, p_last_read_id bigint) returns boolean
language sql stable set search_path = '' as $$
  select exists (
    select from public.chat_messages
    where conversation_id = p_conversation
      and id > coalesce(p_last_read_id, 0)
      and sender_id <> auth.uid()
  )
$$;

-- A page of the caller's conversations, the latest activity first.
create function public.get_my_inbox(
  p_limit integer default 30,
  p_before_updated_at timestamptz default null,
  p_before_id uuid default null
) returns table (
  id uuid, conversation_type text, title text, avatar_path text, last_body text,
  last_at timestamptz, unread boolean, updated_at timestamptz
)
language plpgsql stable security definer set search_path = '' as $$
begin
  perform private.assert_member();
  return query
    with page as (
      select c.*, m.last_read_id
      from public.conversation_members m
      join public.conversations c on c.id = m.conversation_id
      where m.user_id = auth.uid() and m.accepted_at is not null
        and (p_before_updated_at is null
          or (c.updated_at, c.id) < (p_before_updated_at, p_before_id))
      order by c.updated_at desc, c.id desc
      limit private.page_size(p_limit, 30, 100)
    )
    select
      page.id,
      page.type,
      case page.type
        when 'group' then page.name
        else coalesce(nullif(other.display_name, ''), other.username, '玩家')
      end,
      case page.type when 'group' then page.avatar_path else other.avatar_url end,
      newest.body,
      newest.created_at,
      private.has_unread(page.id, page.last_read_id),
      page.updated_at
    from page
    left join lateral (
      select p.display_name, p.username, p.avatar_url
      from public.conversation_members o
      join public.profiles p on p.id = o.user_id
      where page.type = 'dm' and o.conversation_id = page.id and o.user_id <> auth.uid()
    ) other on true
    left join lateral (
      select message.body, message.created_at
      from public.chat_messages message
      where message.conversation_id = page.id
      order by message.id desc
      limit 1
    ) newest on true
    order by page.updated_at desc, page.id desc;
end
$$;
grant execute on function public.get_my_inbox(integer, timestamptz, uuid) to authenticated;

-- Whether a conversation of the caller holds something unread.
create function public.has_unread_conversations() returns boolean
language plpgsql stable security definer set search_path = '' as $$
begin
  perform private.assert_member();
  return exists (
    select from public.conversation_members
    where user_id = auth.uid() and accepted_at is not null
      and private.has_unread(conversation_id, last_read_id)
  );
end
$$;
grant execute on function public.has_unread_conversations() to authenticated;

-- How many conversations of the caller hold something unread.
create function public.get_unread_conversation_count() returns integer
language plpgsql stable security definer set search_path = '' as $$
begin
  perform private.assert_member();
  return (
    select count(*) from public.conversation_members
    where user_id = auth.uid() and accepted_at is not null
      and private.has_unread(conversation_id, last_read_id)
  );
end
$$;
grant execute on function public.get_unread_conversation_count() to authenticated;
