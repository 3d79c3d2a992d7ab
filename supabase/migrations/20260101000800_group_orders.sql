-- Group orders: priced items that one member orders for all who join. Procedures keep the limits,
-- the counters and the change log.

-- Tables ----------------------------------------------------------------------------------------

-- Who may open group orders. Operators add members here.
create table public.group_order_organizers (
  user_id uuid primary key references public.profiles (id) on delete cascade,
  created_at timestamptz not null default now()
);
select private.protect_table('public.group_order_organizers');

create table public.group_orders (
  id uuid primary key default gen_random_uuid(),
  organizer_id uuid references public.profiles (id) on delete set null,
  title text not null check (char_length(title) between 1 and 120),
  description text check (char_length(description) <= 2000),
  -- The lowest price of its items.
  unit_price integer not null,
  catalog_item_id uuid,
  payment_methods text[] not null check (private.are_payment_methods(payment_methods)),
  payment_note text check (char_length(payment_note) <= 500),
  max_qty integer check (max_qty > 0),
  per_person_limit integer check (per_person_limit > 0),
  close_at timestamptz not null,
  expected_delivery text check (char_length(expected_delivery) <= 120),
  status text not null default 'open' check (status in ('open', 'closed', 'cancelled')),
  visibility text not null check (visibility in ('public', 'group', 'private')),
  group_id uuid references public.conversations (id) on delete set null,
  joiner_count integer not null default 0 check (joiner_count >= 0),
  total_qty integer not null default 0 check (total_qty >= 0),
  closed_at timestamptz,
  edited_at timestamptz,
  moderated_at timestamptz,
  restrict_untrusted boolean not null default false,
  scale text check (private.is_scale(scale)),
  featured_until timestamptz,
  featured_weight integer not null default 0 check (featured_weight >= 0),
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  check (group_id is null or visibility = 'group')
);
create index on public.group_orders (status, close_at, id);
create index on public.group_orders (organizer_id, status, created_at desc, id desc);
create index on public.group_orders (featured_until) where featured_until is not null;
create index on public.group_orders (group_id) where group_id is not null;

create trigger touch_updated_at before update on public.group_orders
  for each row execute function private.touch_updated_at();
create trigger guard_moderation_flag before update of moderated_at on public.group_orders
  for each row execute function private.guard_moderation_flag();

create table public.group_order_items (
  id uuid primary key default gen_random_uuid(),
  group_order_id uuid not null references public.group_orders (id) on delete cascade,
  sort_order integer not null,
  title text not null check (char_length(title) between 1 and 120),
  unit_price integer not null check (unit_price > 0),
  max_qty integer check (max_qty > 0),
  per_person_limit integer check (per_person_limit > 0),
  taken_qty integer not null default 0 check (taken_qty >= 0),
  catalog_item_id uuid references public.catalog_items (id) on delete set null
);
create index on public.group_order_items (group_order_id, sort_order);
create index on public.group_order_items (catalog_item_id);

-- Pictures of the items first, then those of the order as a whole, which name no item.
create table public.group_order_images (
  id uuid primary key default gen_random_uuid(),
  group_order_id uuid not null references public.group_orders (id) on delete cascade,
  item_id uuid references public.group_order_items (id) on delete cascade,
  storage_path text not null,
  sort_order integer not null
);
create index on public.group_order_images (group_order_id, sort_order);
create index on public.group_order_images (item_id);

create table public.group_order_joins (
  id uuid primary key default gen_random_uuid(),
  group_order_id uuid not null references public.group_orders (id) on delete cascade,
  joiner_id uuid references public.profiles (id) on delete set null,
  qty integer not null,
  note text check (char_length(note) <= 500),
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (group_order_id, joiner_id)
);
create index on public.group_order_joins (joiner_id, created_at desc, id desc);
create index on public.group_order_joins (group_order_id, created_at desc, id desc);

create trigger touch_updated_at before update on public.group_order_joins
  for each row execute function private.touch_updated_at();

create table public.group_order_join_items (
  id uuid primary key default gen_random_uuid(),
  join_id uuid not null references public.group_order_joins (id) on delete cascade,
  item_id uuid not null references public.group_order_items (id) on delete cascade,
  -- Copies from the join, which screens filter on.
  group_order_id uuid not null,
  joiner_id uuid not null,
  qty integer not null check (qty > 0),
  unique (join_id, item_id)
);
create index on public.group_order_join_items (group_order_id, joiner_id);
create index on public.group_order_join_items (item_id);

-- One row for each change of the pieces of a join. A cancelled join ends with none.
create table public.group_order_join_revisions (
  id uuid primary key default gen_random_uuid(),
  group_order_id uuid not null references public.group_orders (id) on delete cascade,
  joiner_id uuid references public.profiles (id) on delete set null,
  before_qty integer not null,
  after_qty integer not null,
  before_items jsonb not null,
  after_items jsonb not null,
  created_at timestamptz not null default now()
);
create index on public.group_order_join_revisions (group_order_id, created_at desc, id desc);
create index on public.group_order_join_revisions (joiner_id);

-- The change log: what members did, not what the clock or a moderator did.
create table public.group_order_events (
  id uuid primary key default gen_random_uuid(),
  group_order_id uuid not null references public.group_orders (id) on delete cascade,
  actor_id uuid references public.profiles (id) on delete set null,
  action text not null
    check (action in ('closed', 'cancelled', 'reopened', 'close_at_changed', 'joiner_left_group')),
  detail jsonb not null default '{}',
  created_at timestamptz not null default now()
);
create index on public.group_order_events (group_order_id, created_at desc, id desc);
create index on public.group_order_events (actor_id);

create table public.group_order_invitees (
  group_order_id uuid not null references public.group_orders (id) on delete cascade,
  user_id uuid not null references public.profiles (id) on delete cascade,
  created_at timestamptz not null default now(),
  primary key (group_order_id, user_id)
);
create index on public.group_order_invitees (user_id);

-- One row a member and day in Taiwan.
create table private.group_order_views (
  group_order_id uuid not null references public.group_orders (id) on delete cascade,
  user_id uuid not null references public.profiles (id) on delete cascade,
  viewed_on date not null default private.taiwan_date(),
  primary key (group_order_id, user_id, viewed_on)
);
create index on private.group_order_views (user_id);

create table private.group_order_inquiries (
  id uuid primary key default gen_random_uuid(),
  group_order_id uuid not null references public.group_orders (id) on delete cascade,
  user_id uuid not null references public.profiles (id) on delete cascade,
  created_at timestamptz not null default now()
);
create index on private.group_order_inquiries (group_order_id);
create index on private.group_order_inquiries (user_id);

-- Who sees what ---------------------------------------------------------------------------------

-- Whether the caller belongs to those for whom an order was opened.
create function private.may_join_group_order(p_order public.group_orders) returns boolean
language plpgsql stable security definer set search_path = '' as $$
begin
  if p_order.visibility = 'public' then
    return true;
  elsif p_order.visibility = 'group' then
    return private.is_chat_member(p_order.group_id);
  end if;
  return exists (
    select from public.group_order_invitees
    where group_order_id = p_order.id and user_id = auth.uid()
  );
end
$$;

-- Whether the caller may read an order. Its organizer and joiners always may.
create function private.sees_group_order(p_order public.group_orders) returns boolean
language plpgsql stable security definer set search_path = '' as $$
begin
  return coalesce(p_order.organizer_id = auth.uid(), false)
    or (p_order.moderated_at is null and private.may_join_group_order(p_order))
    or exists (
      select from public.group_order_joins
      where group_order_id = p_order.id and joiner_id = auth.uid()
    );
end
$$;
grant execute on function private.sees_group_order(public.group_orders) to authenticated;

select private.protect_table('public.group_orders');
select private.protect_table('public.group_order_items');
select private.protect_table('public.group_order_images');
select private.protect_table('public.group_order_joins');
select private.protect_table('public.group_order_join_items');
select private.protect_table('public.group_order_join_revisions');
select private.protect_table('public.group_order_events');
select private.protect_table('public.group_order_invitees');

grant select on
  public.group_orders, public.group_order_items, public.group_order_images,
  public.group_order_joins, public.group_order_join_items, public.group_order_join_revisions,
  public.group_order_events, public.group_order_invitees
to authenticated;
grant delete on public.group_order_joins, public.group_order_invitees to authenticated;
grant insert (group_order_id, user_id) on public.group_order_invitees to authenticated;

create policy read on public.group_orders for select to authenticated
  using (private.sees_group_order(group_orders));
create policy read on public.group_order_items for select to authenticated
  using (exists (select from public.group_orders o where o.id = group_order_id));
create policy read on public.group_order_images for select to authenticated
  using (exists (select from public.group_orders o where o.id = group_order_id));
create policy read on public.group_order_events for select to authenticated
  using (exists (select from public.group_orders o where o.id = group_order_id));

-- Whether the caller organizes this order.
create function private.organizes_group_order(p_order uuid) returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (
    select from public.group_orders where id = p_order and organizer_id = auth.uid()
  )
$$;
grant execute on function private.organizes_group_order(uuid) to authenticated;

create policy read on public.group_order_joins for select to authenticated
  using (joiner_id = (select auth.uid()) or private.organizes_group_order(group_order_id));
create policy cancel on public.group_order_joins for delete to authenticated
  using (joiner_id = (select auth.uid()));
create policy read on public.group_order_join_items for select to authenticated
  using (exists (select from public.group_order_joins j where j.id = join_id));
create policy read on public.group_order_join_revisions for select to authenticated
  using (private.organizes_group_order(group_order_id));

create policy read on public.group_order_invitees for select to authenticated
  using (user_id = (select auth.uid()) or private.organizes_group_order(group_order_id));
create policy invite on public.group_order_invitees for insert to authenticated
  with check (private.organizes_group_order(group_order_id));
create policy uninvite on public.group_order_invitees for delete to authenticated
  using (private.organizes_group_order(group_order_id));

-- Trigger: no invitation passes a block.
create function private.check_group_order_invitee() returns trigger
language plpgsql set search_path = '' as $$
begin
  if current_user = 'authenticated' and private.blocked_between(auth.uid(), new.user_id) then
    raise exception 'blocked';
  end if;
  return new;
end
$$;
create trigger check_invitee before insert on public.group_order_invitees
  for each row execute function private.check_group_order_invitee();

-- Opening ---------------------------------------------------------------------------------------

-- Whether the caller may open group orders.
create function public.can_open_group_order(p_uid uuid) returns boolean
language plpgsql stable security definer set search_path = '' as $$
begin
  perform private.assert_member();
  return p_uid is not distinct from auth.uid() and exists (
    select from public.group_order_organizers where user_id = auth.uid()
  );
end
$$;
grant execute on function public.can_open_group_order(uuid) to authenticated;

-- Refuses a close time that is not ahead.
create function private.assert_close_time(p_close_at timestamptz) returns void
language plpgsql stable set search_path = '' as $$
begin
  if p_close_at is null or p_close_at <= now() then
    raise exception '關單時間必須在未來';
  end if;
end
$$;

-- Refuses an item of a new order that lacks something. Members count items from one.
create function private.check_group_order_item(p_item jsonb, p_place bigint) returns void
language plpgsql stable set search_path = '' as $$
begin
  if coalesce(btrim(p_item ->> 'title'), '') = '' then
    raise exception '第 % 個品項缺名稱', p_place;
  elsif coalesce((p_item ->> 'unit_price')::integer, 0) <= 0 then
    raise exception '第 % 個品項單價必須大於 0', p_place;
  elsif coalesce(p_item ->> 'image_path', '') = '' then
    raise exception '第 % 個品項缺圖片', p_place;
  elsif (p_item ->> 'per_person_limit')::integer <= 0 then
    raise exception '第 % 個品項每人限購數必須大於 0', p_place;
  end if;
end
$$;

-- Opens a group order with its items, pictures and invitees, and returns its id.
create function public.create_group_order_with_items(
  p_title text,
  p_description text,
  p_payment_methods text[],
  p_payment_note text,
  p_close_at timestamptz,
  p_expected_delivery text,
  p_visibility text,
  p_group_id uuid,
  p_invitee_ids uuid[],
  p_items jsonb,
  p_description_image_paths text[],
  p_scale text,
  p_max_qty integer
) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v_item_count constant integer := coalesce(jsonb_array_length(nullif(p_items, 'null')), 0);
  v_order uuid;
  v_item uuid;
  v_input jsonb;
  v_place bigint;
begin
  perform private.assert_can_trade('group_order');
  if not public.can_open_group_order(auth.uid()) then
    raise exception '需要開單資格，請向管理員申請';
  end if;
  perform private.assert_close_time(p_close_at);
  if p_visibility = 'group' and not (
    private.is_chat_member(p_group_id)
    and exists (select from public.conversations where id = p_group_id and type = 'group')
  ) then
    raise exception '群組開單需選一個你所屬的群組';
  elsif v_item_count = 0 then
    raise exception '至少要有一個品項';
  elsif v_item_count > 10 then
    raise exception '品項最多 10 個';
  end if;
  perform private.check_group_order_item(value, place)
  from jsonb_array_elements(p_items) with ordinality items (value, place);
  if p_max_qty <= 0 then
    raise exception '整單總量上限必須大於 0';
  elsif cardinality(p_description_image_paths) > 9 then
    raise exception '整單說明圖最多 9 張';
  end if;
  perform private.assert_own_path(value ->> 'image_path') from jsonb_array_elements(p_items);
  perform private.assert_own_path(coalesce(path, '')) from unnest(p_description_image_paths) path;

  insert into public.group_orders (
    organizer_id, title, description, unit_price, payment_methods, payment_note, max_qty, close_at,
    expected_delivery, visibility, group_id, scale
  ) values (
    auth.uid(), p_title, p_description,
    (select min((value ->> 'unit_price')::integer) from jsonb_array_elements(p_items)),
    p_payment_methods, p_payment_note, p_max_qty, p_close_at, p_expected_delivery, p_visibility,
    case when p_visibility = 'group' then p_group_id end, p_scale
  ) returning id into v_order;

  for v_input, v_place in
    select value, place - 1
    from jsonb_array_elements(p_items) with ordinality items (value, place)
  loop
    insert into public.group_order_items (
      group_order_id, sort_order, title, unit_price, max_qty, per_person_limit, catalog_item_id
    ) values (
      v_order, v_place, btrim(v_input ->> 'title'), (v_input ->> 'unit_price')::integer,
      (v_input ->> 'max_qty')::integer, (v_input ->> 'per_person_limit')::integer,
      (v_input ->> 'catalog_item_id')::uuid
    ) returning id into v_item;
    insert into public.group_order_images (group_order_id, item_id, storage_path, sort_order)
    values (v_order, v_item, v_input ->> 'image_path', v_place);
  end loop;
  insert into public.group_order_images (group_order_id, storage_path, sort_order)
  select v_order, path, v_item_count + place - 1
  from unnest(p_description_image_paths) with ordinality images (path, place);

  insert into public.group_order_invitees (group_order_id, user_id)
  select v_order, id from public.profiles
  where id = any (p_invitee_ids)
    and id <> auth.uid()
    and id <> all (private.hidden_member_ids());
  return v_order;
end
$$;
grant execute on function public.create_group_order_with_items(
  text, text, text[], text, timestamptz, text, text, uuid, uuid[], jsonb, text[], text, integer
) to authenticated;

-- Joining ---------------------------------------------------------------------------------------

-- The pieces of a join, as revisions keep them.
create function private.join_pieces(p_join uuid) returns jsonb
language sql stable set search_path = '' as $$
  select coalesce(jsonb_agg(
    jsonb_build_object('item_id', i.id, 'qty', j.qty, 'title', i.title) order by i.sort_order
  ), '[]')
  from public.group_order_join_items j join public.group_order_items i on i.id = j.item_id
  where j.join_id = p_join
$$;

-- Takes all counters of an order anew from its joins. The caller holds the lock on the order.
create function private.count_joins(p_order uuid) returns void
language plpgsql set search_path = '' as $$
begin
  update public.group_orders set (joiner_count, total_qty) = (
    select count(*), coalesce(sum(qty), 0) from public.group_order_joins
    where group_order_id = p_order
  ) where id = p_order;
  update public.group_order_items i set taken_qty = taken.qty
  from (
    select items.id, coalesce(sum(j.qty), 0) as qty
    from public.group_order_items items
    left join public.group_order_join_items j on j.item_id = items.id
    where items.group_order_id = p_order
    group by items.id
  ) taken
  where i.id = taken.id and i.taken_qty <> taken.qty;
end
$$;

-- Joins an order with these pieces, or replaces the caller's earlier ones. The lock on the order's
-- row makes competing joins wait for each other, so that none passes a limit unseen.
create function public.join_group_order(p_order uuid, p_items jsonb, p_note text) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_order public.group_orders;
  v_join public.group_order_joins;
  v_before jsonb;
  v_after jsonb;
  v_item record;
  v_qty bigint := 0;
begin
  perform private.assert_can_write('group_order_join');
  select * into v_order from public.group_orders where id = p_order for update;
  -- Outsiders of a group or private order learn why they cannot join.
  if not found or (v_order.visibility = 'public' and not private.sees_group_order(v_order)) then
    raise exception '開單不存在';
  elsif v_order.status <> 'open' or v_order.close_at <= clock_timestamp() then
    raise exception '此開單已關閉或已過關單時間，無法跟單';
  elsif v_order.organizer_id = auth.uid() then
    raise exception '不能跟自己的開單';
  elsif private.blocked_between(auth.uid(), v_order.organizer_id) then
    raise exception '無法跟此開單';
  elsif not private.may_join_group_order(v_order) then
    if v_order.visibility = 'group' then
      raise exception '此開單僅限群組成員跟單';
    end if;
    raise exception '此開單為邀請制，你不在名單內';
  end if;

  select * into v_join from public.group_order_joins
  where group_order_id = p_order and joiner_id = auth.uid();
  if not found then
    perform private.assert_not_frozen();
    if v_order.restrict_untrusted and not private.is_trusted_trader(auth.uid()) then
      raise exception '此開單限「註冊滿 7 天或有交易評價」的帳號跟單';
    end if;
  end if;

  if coalesce(jsonb_array_length(nullif(p_items, 'null')), 0) = 0 then
    raise exception '請至少選一個品項的數量';
  elsif exists (
    select from jsonb_array_elements(p_items) where coalesce((value ->> 'qty')::integer, 0) <= 0
  ) then
    raise exception '數量必須大於 0';
  elsif exists (
    select from jsonb_array_elements(p_items) where not exists (
      select from public.group_order_items
      where id = (value ->> 'item_id')::uuid and group_order_id = p_order
    )
  ) then
    raise exception '品項不存在或不屬於此開單';
  end if;

  -- What the caller took before counts as free.
  for v_item in
    select i.per_person_limit, i.max_qty, wanted.qty,
      i.max_qty - i.taken_qty + coalesce(mine.qty, 0) as remaining
    from (
      select (value ->> 'item_id')::uuid as id, sum((value ->> 'qty')::integer) as qty
      from jsonb_array_elements(p_items) group by 1
    ) wanted
    join public.group_order_items i on i.id = wanted.id
    left join public.group_order_join_items mine on mine.item_id = i.id and mine.join_id = v_join.id
    order by i.sort_order
  loop
    v_qty := v_qty + v_item.qty;
    if v_item.qty > v_item.per_person_limit then
      raise exception '此品項每人限購 % 件', v_item.per_person_limit;
    elsif v_item.qty > v_item.remaining then
      raise exception '此品項超過限量（剩餘 %）', greatest(v_item.remaining, 0);
    end if;
  end loop;
  if v_qty > v_order.per_person_limit then
    raise exception '超過每人上限 %', v_order.per_person_limit;
  elsif v_order.total_qty - coalesce(v_join.qty, 0) + v_qty > v_order.max_qty then
    raise exception '超過本單總量上限（剩餘 %）',
      greatest(v_order.max_qty - v_order.total_qty + coalesce(v_join.qty, 0), 0);
  end if;

  v_before := private.join_pieces(v_join.id);
  insert into public.group_order_joins (group_order_id, joiner_id, qty, note)
  values (p_order, auth.uid(), v_qty, p_note)
  on conflict (group_order_id, joiner_id) do update set qty = excluded.qty, note = excluded.note
  returning id into v_join.id;
  delete from public.group_order_join_items where join_id = v_join.id;
  insert into public.group_order_join_items (join_id, item_id, group_order_id, joiner_id, qty)
  select v_join.id, (value ->> 'item_id')::uuid, p_order, auth.uid(), sum((value ->> 'qty')::integer)
  from jsonb_array_elements(p_items) group by 2;
  perform private.count_joins(p_order);

  v_after := private.join_pieces(v_join.id);
  if v_join.qty is null then
    perform private.notify_member(v_order.organizer_id, 'group_order_join', jsonb_build_object(
      'group_order_id', p_order, 'actor_id', auth.uid(), 'qty', v_qty
    ));
  elsif v_after <> v_before then
    insert into public.group_order_join_revisions
      (group_order_id, joiner_id, before_qty, after_qty, before_items, after_items)
    values (p_order, auth.uid(), v_join.qty, v_qty, v_before, v_after);
  end if;
end
$$;
grant execute on function public.join_group_order(uuid, jsonb, text) to authenticated;

-- Refuses to take a join back once its order takes none any more. Holds the order until the end.
create function private.assert_can_cancel_join(p_order uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_order public.group_orders;
begin
  select * into v_order from public.group_orders where id = p_order for update;
  if v_order.status <> 'open' or v_order.close_at <= clock_timestamp() then
    raise exception 'GOJ_CANCEL_BLOCKED';
  end if;
end
$$;
grant execute on function private.assert_can_cancel_join(uuid) to authenticated;

-- Trigger: when members may cancel their join.
create function private.guard_join_cancel() returns trigger
language plpgsql set search_path = '' as $$
begin
  if current_user = 'authenticated' then
    perform private.assert_can_cancel_join(old.group_order_id);
  end if;
  return old;
end
$$;
create trigger guard_cancel before delete on public.group_order_joins
  for each row execute function private.guard_join_cancel();

-- Trigger: notes a cancelled join, while its pieces are still there. Nothing to note when the whole
-- order goes.
create function private.note_join_cancel() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  insert into public.group_order_join_revisions
    (group_order_id, joiner_id, before_qty, after_qty, before_items, after_items)
  select id, old.joiner_id, old.qty, 0, private.join_pieces(old.id), '[]'
  from public.group_orders where id = old.group_order_id;
  return old;
end
$$;
create trigger note_cancel before delete on public.group_order_joins
  for each row execute function private.note_join_cancel();

-- Trigger: gives the pieces of a cancelled join back.
create function private.release_join_pieces() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform private.count_joins(old.group_order_id);
  return null;
end
$$;
create trigger release_pieces after delete on public.group_order_joins
  for each row execute function private.release_join_pieces();

-- Managing --------------------------------------------------------------------------------------

-- The caller's own order, locked for a change; others are refused with the words given.
create function private.lock_my_group_order(p_order uuid, p_refusal text)
returns public.group_orders
language plpgsql set search_path = '' as $$
declare
  v_order public.group_orders;
begin
  perform private.assert_can_write('group_order_change');
  select * into v_order from public.group_orders where id = p_order for update;
  if not found or not private.sees_group_order(v_order) then
    raise exception '開單不存在';
  elsif v_order.organizer_id is distinct from auth.uid() then
    raise exception '%', p_refusal;
  end if;
  return v_order;
end
$$;

-- Adds a line to the change log of an order.
create function private.log_group_order_event(p_order uuid, p_action text, p_detail jsonb default '{}')
returns void
language sql set search_path = '' as $$
  insert into public.group_order_events (group_order_id, actor_id, action, detail)
  values (p_order, auth.uid(), p_action, p_detail)
$$;

-- Tells everyone who joined that an order takes no more joins.
create function private.notify_joiners(p_order uuid) returns void
language sql set search_path = '' as $$
  select private.notify_member(
    joiner_id, 'group_order_closed', jsonb_build_object('group_order_id', p_order)
  )
  from public.group_order_joins where group_order_id = p_order
$$;

-- Changes the description, the delivery and the close time of an order that still takes joins.
create function public.update_group_order(
  p_order uuid, p_description text, p_expected_delivery text, p_close_at timestamptz
) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_order constant public.group_orders :=
    private.lock_my_group_order(p_order, '只有開單者能編輯');
begin
  if v_order.status <> 'open' or v_order.close_at <= now() then
    raise exception '此開單已非開放狀態';
  end if;
  perform private.assert_close_time(p_close_at);
  update public.group_orders set
    description = p_description,
    expected_delivery = p_expected_delivery,
    close_at = p_close_at,
    edited_at = now()
  where id = p_order;
  if p_close_at <> v_order.close_at then
    perform private.log_group_order_event(p_order, 'close_at_changed', jsonb_build_object(
      'before', v_order.close_at, 'after', p_close_at
    ));
  end if;
end
$$;

-- Ends an open order of the caller as closed or cancelled.
create function private.end_group_order(p_order public.group_orders, p_status text) returns void
language plpgsql set search_path = '' as $$
begin
  if p_order.status <> 'open' then
    raise exception '此開單已非開放狀態';
  end if;
  update public.group_orders
  set status = p_status, closed_at = case when p_status = 'closed' then now() end
  where id = p_order.id;
  perform private.log_group_order_event(p_order.id, p_status);
  perform private.notify_joiners(p_order.id);
end
$$;

-- Stops taking joins; the order goes ahead.
create function public.close_group_order(p_order uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform private.end_group_order(
    private.lock_my_group_order(p_order, '只有開單者能關單'), 'closed'
  );
end
$$;

-- Calls an order off. Its joins stay, since it can be reopened.
create function public.cancel_group_order(p_order uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform private.end_group_order(
    private.lock_my_group_order(p_order, '只有開單者能取消'), 'cancelled'
  );
end
$$;

-- Takes joins again until a new close time, also for an order that just ran out.
create function public.reopen_group_order(p_order uuid, p_close_at timestamptz) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_order constant public.group_orders :=
    private.lock_my_group_order(p_order, '只有開單者能重新開單');
begin
  if v_order.moderated_at is not null then
    raise exception '這個團購已被管理員下架，無法自行恢復';
  elsif v_order.status = 'open' and v_order.close_at > now() then
    raise exception '只有已關單或已取消的開單能重新開單';
  end if;
  perform private.assert_close_time(p_close_at);
  update public.group_orders set status = 'open', close_at = p_close_at, closed_at = null
  where id = p_order;
  perform private.log_group_order_event(
    p_order, 'reopened', jsonb_build_object('close_at', p_close_at)
  );
end
$$;

grant execute on function
  public.update_group_order(uuid, text, text, timestamptz),
  public.close_group_order(uuid),
  public.cancel_group_order(uuid),
  public.reopen_group_order(uuid, timestamptz)
to authenticated;

-- Closes the orders whose time is up. The update locks each row and looks at its close time again.
create function private.close_due_group_orders() returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_id uuid;
begin
  for v_id in
    select id from public.group_orders
    where status = 'open' and close_at <= now() order by close_at, id
  loop
    update public.group_orders set status = 'closed', closed_at = now()
    where id = v_id and status = 'open' and close_at <= now();
    if found then
      perform private.notify_joiners(v_id);
    end if;
  end loop;
end
$$;
-- At every run of due work.
insert into private.due_jobs (name, every) values ('close_due_group_orders', '0');

-- Trigger: an order that a moderator takes down is called off.
create function private.cancel_moderated_group_order() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  update public.group_orders set status = 'cancelled' where id = new.id;
  perform private.notify_joiners(new.id);
  return null;
end
$$;
create trigger cancel_moderated after update of moderated_at on public.group_orders
  for each row when (new.moderated_at is not null and old.moderated_at is null and new.status = 'open')
  execute function private.cancel_moderated_group_order();

-- Trigger: tells the organizer, through the change log, that a joiner left the order's group. None
-- when the group itself or the member's account is going.
create function private.note_joiner_left_group() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  insert into public.group_order_events (group_order_id, actor_id, action)
  select o.id, old.user_id, 'joiner_left_group'
  from public.group_orders o
  join public.group_order_joins j on j.group_order_id = o.id and j.joiner_id = old.user_id
  where o.group_id = old.conversation_id
    and o.status = 'open'
    and exists (select from public.conversations where id = old.conversation_id)
    and exists (select from public.profiles where id = old.user_id);
  return null;
end
$$;
create trigger note_joiner_left after delete on public.conversation_members
  for each row execute function private.note_joiner_left_group();

-- Statistics ------------------------------------------------------------------------------------

-- Whether the caller is a reader of this order whose visits count.
create function private.counts_as_visitor(p_order uuid) returns boolean
language sql stable set search_path = '' as $$
  select exists (
    select from public.group_orders o
    where o.id = p_order
      and o.organizer_id is distinct from auth.uid()
      and private.sees_group_order(o)
  )
$$;

-- Counts a visit of the caller, one a day.
create function public.log_group_order_view(p_order uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform private.assert_member();
  if private.counts_as_visitor(p_order) then
    insert into private.group_order_views (group_order_id, user_id) values (p_order, auth.uid())
    on conflict do nothing;
  end if;
end
$$;

-- Counts a question of the caller to the organizer.
create function public.log_group_order_inquiry(p_order uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform private.assert_member();
  if private.counts_as_visitor(p_order) then
    insert into private.group_order_inquiries (group_order_id, user_id)
    values (p_order, auth.uid());
  end if;
end
$$;

-- The figures of an order, for its organizer alone.
create function public.get_group_order_stats(p_order uuid)
returns table (viewers integer, view_days integer, inquiries integer, joiners integer)
language plpgsql stable security definer set search_path = '' as $$
begin
  perform private.assert_member();
  return query
    select visits.viewers::integer, visits.days::integer,
      (select count(*)::integer from private.group_order_inquiries where group_order_id = p_order),
      o.joiner_count
    from public.group_orders o
    cross join (
      select count(distinct user_id) as viewers, count(*) as days
      from private.group_order_views where group_order_id = p_order
    ) visits
    where o.id = p_order and o.organizer_id = auth.uid();
end
$$;

grant execute on function
  public.log_group_order_view(uuid),
  public.log_group_order_inquiry(uuid),
  public.get_group_order_stats(uuid)
to authenticated;
