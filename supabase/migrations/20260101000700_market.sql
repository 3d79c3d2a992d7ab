-- What all trades share, and fixed-price listings with their batches, photos and edit history.

-- Rules for all trades --------------------------------------------------------------------------

-- The ways to pay and deliver in auctions, wanted posts and group orders.
create function private.are_payment_methods(p_methods text[]) returns boolean
language sql immutable set search_path = '' as $$
  select cardinality(p_methods) > 0
    and p_methods <@ array['bank_transfer', 'seven_eleven_pay', 'family_mart_pay', 'meetup', 'cod']
$$;
grant execute on function private.are_payment_methods(text[]) to authenticated;

-- Refuses new trades of a member whose trading is frozen.
create function private.assert_not_frozen() returns void
language plpgsql stable security definer set search_path = '' as $$
begin
  if exists (select from public.profiles where id = auth.uid() and trade_frozen) then
    raise exception '你的交易功能已被凍結（棄單），請先申訴';
  end if;
end
$$;

-- The write guard for new trades.
create function private.assert_can_trade(p_kind text) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform private.assert_can_write(p_kind);
  perform private.assert_not_frozen();
end
$$;
grant execute on function private.assert_can_trade(text) to authenticated;

-- While the market is gated, refuses members who have not taken part in the community yet. The
-- app knows the refusal by its name.
create function private.assert_market_gate() returns void
language plpgsql stable security definer set search_path = '' as $$
begin
  if exists (select from public.feature_flags where key = 'market_post_gate' and enabled) and not (
    exists (select from public.posts where author_id = auth.uid() and status = 'active')
    and private.received_likes(auth.uid()) >= 5
  ) then
    raise exception 'new row violates row-level security policy (meets_market_post_gate)'
      using errcode = '42501';
  end if;
end
$$;
grant execute on function private.assert_market_gate() to authenticated;

-- Whom a trade with the trust gate lets in: members for a week, and those with a review.
create function private.is_trusted_trader(p_uid uuid) returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (select from auth.users where id = p_uid and created_at <= now() - interval '7 days')
    or exists (select from public.profiles where id = p_uid and rating_count > 0)
$$;

-- Closes the caller's own open auction or group order to new accounts, or opens it again.
create function public.set_listing_trust_gate(p_kind text, p_id uuid, p_restrict boolean)
returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform private.assert_can_write('trust_gate');
  if p_kind = 'auction' then
    update public.auctions set restrict_untrusted = p_restrict
    where id = p_id and seller_id = auth.uid() and status = 'open';
  elsif p_kind = 'group_order' then
    update public.group_orders set restrict_untrusted = p_restrict
    where id = p_id and organizer_id = auth.uid() and status = 'open';
  else
    raise exception 'unknown kind of trade' using errcode = '22023';
  end if;
  if not found then
    raise exception '找不到該刊登、無權限、或已結束';
  end if;
end
$$;
grant execute on function public.set_listing_trust_gate(text, uuid, boolean) to authenticated;

-- The photos of a listing or an auction: one to six, in the caller's own folder.
create function private.assert_trade_images(p_noun text, p_id uuid, p_paths text[]) returns void
language plpgsql stable set search_path = '' as $$
declare
  v_count constant integer := coalesce(cardinality(p_paths), 0);
begin
  if v_count = 0 then
    raise exception '% % 在 commit 時沒有任何圖片（至少 1 張）', p_noun, p_id;
  elsif v_count > 6 then
    raise exception '% % 圖片數 % 超過上限 6', p_noun, p_id, v_count;
  end if;
  perform private.assert_own_path(coalesce(path, '')) from unnest(p_paths) path;
end
$$;

-- Trigger: only moderators take a trade down or put it back.
create function private.guard_moderation_flag() returns trigger
language plpgsql set search_path = '' as $$
begin
  if current_user = 'authenticated' then
    raise exception '管理處置標記只能由管理員設定';
  end if;
  return new;
end
$$;

-- The fields that differ, each with its value before and after. Lists compare as sets.
create function private.changed_fields(p_before jsonb, p_after jsonb) returns jsonb
language sql immutable set search_path = '' as $$
  select coalesce(
    jsonb_object_agg(key, jsonb_build_object('before', p_before -> key, 'after', value)), '{}'
  )
  from jsonb_each(p_after)
  where not (value @> (p_before -> key) and value <@ (p_before -> key))
$$;

-- Listings --------------------------------------------------------------------------------------

-- A batch of listings that were published together.
create table public.listing_groups (
  id uuid primary key default gen_random_uuid(),
  seller_id uuid not null references public.profiles (id) on delete cascade,
  take_all_price integer check (take_all_price > 0),
  created_at timestamptz not null default now()
);
create index on public.listing_groups (seller_id);

select private.protect_table('public.listing_groups');
grant select on public.listing_groups to authenticated;
create policy read on public.listing_groups for select to authenticated using (true);

create table public.listings (
  id uuid primary key default gen_random_uuid(),
  seller_id uuid not null references public.profiles (id) on delete cascade,
  catalog_item_id uuid references public.catalog_items (id) on delete set null,
  custom_name text check (char_length(custom_name) between 1 and 120),
  scale text check (private.is_scale(scale)),
  group_id uuid references public.listing_groups (id) on delete set null,
  collection_item_id uuid references public.collection_items (id) on delete set null,
  price integer not null check (price between 1 and 999999999),
  negotiable boolean not null,
  authenticity text not null check (authenticity in ('official', 'third_party', 'gk')),
  opened_state text check (opened_state in ('sealed', 'opened_unused', 'used')),
  box_state text check (box_state in ('intact', 'minor_wear', 'damaged', 'no_box')),
  disclosures text[] not null default '{}' check (disclosures <@ array[
    'missing_parts', 'loose_joints', 'broken_pegs', 'repaint_repair', 'modified', 'yellowing',
    'sticky', 'bonus_included', 'unchecked_sealed'
  ]),
  -- Older listings tell their condition in these four; the last edit empties the first two.
  box_condition text check (box_condition = any (private.box_conditions())),
  opened boolean,
  joint_note text,
  accessories_complete boolean,
  trade_methods text[] not null
    check (cardinality(trade_methods) > 0 and trade_methods <@ array['meetup', 'seven_eleven']),
  meetup_area text check (private.is_county(meetup_area)),
  description text check (char_length(description) <= 2000),
  status text not null default 'active'
    check (status in ('active', 'reserved', 'sold', 'withdrawn', 'removed')),
  moderated_at timestamptz,
  edited_at timestamptz,
  featured_until timestamptz,
  featured_weight integer not null default 0 check (featured_weight >= 0),
  -- The clock, not the transaction's time, keeps a batch in the order of its form.
  created_at timestamptz not null default clock_timestamp(),
  updated_at timestamptz not null default now(),
  check (opened_state = 'sealed' or not 'unchecked_sealed' = any (disclosures)),
  check (('meetup' = any (trade_methods)) = (meetup_area is not null))
);
create index on public.listings (seller_id, created_at desc, id desc);
create index on public.listings (status, created_at desc, id desc);
create index on public.listings (catalog_item_id, status, price, id);
create index on public.listings (group_id, created_at, id);
create index on public.listings (collection_item_id);
create index on public.listings (featured_until) where featured_until is not null;

select private.protect_table('public.listings');
grant select, update (status), delete on public.listings to authenticated;

create trigger touch_updated_at before update on public.listings
  for each row execute function private.touch_updated_at();

-- Whether somebody reviewed a deal about this listing. Such a listing stays.
create function private.has_reviewed_deal(p_listing uuid) returns boolean
language plpgsql stable security definer set search_path = '' as $$
begin
  return exists (
    select from public.deals d join public.reviews r on r.deal_id = d.id
    where d.listing_id = p_listing
  );
end
$$;
grant execute on function private.has_reviewed_deal(uuid) to authenticated;

create policy read on public.listings for select to authenticated
  using (moderated_at is null or seller_id = (select auth.uid()));
create policy set_status on public.listings for update to authenticated
  using (seller_id = (select auth.uid()));
create policy remove on public.listings for delete to authenticated
  using (seller_id = (select auth.uid()) and not private.has_reviewed_deal(id));

-- Trigger: which status a seller may set.
create function private.check_listing_status() returns trigger
language plpgsql set search_path = '' as $$
begin
  if current_user <> 'authenticated' then
    return new;
  elsif old.moderated_at is not null then
    raise exception '這則刊登已被管理員下架，無法自行恢復';
  elsif old.status = 'sold' then
    raise exception 'sold listing is final';
  elsif new.status not in ('active', 'reserved', 'sold', 'withdrawn') then
    raise exception 'sellers do not set this status' using errcode = '42501';
  end if;
  return new;
end
$$;
create trigger check_status before update of status on public.listings
  for each row execute function private.check_listing_status();

create trigger guard_moderation_flag before update of moderated_at on public.listings
  for each row execute function private.guard_moderation_flag();

-- Trigger: a listing that a moderator takes down leaves the market.
create function private.remove_moderated_listing() returns trigger
language plpgsql set search_path = '' as $$
begin
  new.status := 'removed';
  return new;
end
$$;
create trigger remove_moderated before update of moderated_at on public.listings
  for each row when (new.moderated_at is not null and old.moderated_at is null and new.status <> 'sold')
  execute function private.remove_moderated_listing();

create table public.listing_images (
  id uuid primary key default gen_random_uuid(),
  listing_id uuid not null references public.listings (id) on delete cascade,
  storage_path text not null,
  sort_order integer not null
);
create index on public.listing_images (listing_id, sort_order);

select private.protect_table('public.listing_images');
grant select on public.listing_images to authenticated;
create policy read on public.listing_images for select to authenticated
  using (exists (select from public.listings l where l.id = listing_id));

-- Replaces the photos of a listing.
create function private.write_listing_images(p_listing uuid, p_paths text[]) returns void
language plpgsql set search_path = '' as $$
begin
  perform private.assert_trade_images('刊登', p_listing, p_paths);
  delete from public.listing_images where listing_id = p_listing;
  insert into public.listing_images (listing_id, storage_path, sort_order)
  select p_listing, path, place - 1 from unnest(p_paths) with ordinality images (path, place);
end
$$;

-- Edit history, one row for each saved edit.
create table public.listing_revisions (
  id uuid primary key default gen_random_uuid(),
  listing_id uuid not null references public.listings (id) on delete cascade,
  editor_id uuid references public.profiles (id) on delete set null,
  changes jsonb not null,
  created_at timestamptz not null default now()
);
create index on public.listing_revisions (listing_id, created_at desc, id desc);
create index on public.listing_revisions (editor_id);

select private.protect_table('public.listing_revisions');
grant select on public.listing_revisions to authenticated;
create policy read on public.listing_revisions for select to authenticated
  using (exists (select from public.listings l where l.id = listing_id));

-- Publishes one to ten listings at once, all or none, and returns their ids.
create function public.create_listings_batch(p_take_all_price integer, p_listings jsonb)
returns uuid[]
language plpgsql security definer set search_path = '' as $$
declare
  v_count constant integer := coalesce(jsonb_array_length(p_listings), 0);
  v_group uuid;
  v_input jsonb;
  v_listing public.listings;
  v_ids uuid[] := '{}';
begin
  perform private.assert_can_trade('listing');
  perform private.assert_market_gate();
  if v_count not between 1 and 10 then
    raise exception 'a batch holds 1 to 10 listings' using errcode = '22023';
  elsif v_count > 1 then
    insert into public.listing_groups (seller_id, take_all_price)
    values (auth.uid(), p_take_all_price)
    returning id into v_group;
  end if;

  for v_input in select value from jsonb_array_elements(p_listings) loop
    v_listing := jsonb_populate_record(null::public.listings, v_input);
    if coalesce(v_listing.price, 0) <= 0 then
      raise exception '售價需大於 0';
    elsif v_listing.catalog_item_id is null and v_listing.custom_name is null then
      raise exception 'a listing needs a product or a name' using errcode = '22023';
    elsif v_listing.catalog_item_id is not null
      and not private.is_approved_item(v_listing.catalog_item_id)
    then
      raise exception 'catalog item not approved' using errcode = '42501';
    elsif v_listing.collection_item_id is not null and not exists (
      select from public.collection_items
      where id = v_listing.collection_item_id and user_id = auth.uid()
    ) then
      raise exception 'not your collection item' using errcode = '42501';
    end if;

    insert into public.listings (
      seller_id, group_id, catalog_item_id, custom_name, scale, collection_item_id, price,
      negotiable, authenticity, opened_state, box_state, disclosures, trade_methods, meetup_area,
      description
    ) values (
      auth.uid(), v_group, v_listing.catalog_item_id,
      -- A linked product brings its own name and scale.
      case when v_listing.catalog_item_id is null then v_listing.custom_name end,
      case when v_listing.catalog_item_id is null then v_listing.scale end,
      v_listing.collection_item_id, v_listing.price, coalesce(v_listing.negotiable, false),
      v_listing.authenticity, v_listing.opened_state, v_listing.box_state,
      coalesce(v_listing.disclosures, '{}'), v_listing.trade_methods, v_listing.meetup_area,
      v_listing.description
    ) returning id into v_listing.id;
    perform private.write_listing_images(
      v_listing.id,
      array(select jsonb_array_elements_text(nullif(v_input -> 'image_paths', 'null')))
    );
    v_ids := v_ids || v_listing.id;
  end loop;
  return v_ids;
end
$$;
grant execute on function public.create_listings_batch(integer, jsonb) to authenticated;

-- Saves the seller's edit and notes what changed. Without a list of photos they stay.
create function public.update_listing_with_images(
  p_listing_id uuid,
  p_price integer,
  p_negotiable boolean,
  p_authenticity text,
  p_box_condition text,
  p_opened boolean,
  p_trade_methods text[],
  p_meetup_area text,
  p_description text,
  p_image_paths text[],
  p_opened_state text,
  p_box_state text,
  p_disclosures text[]
) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_listing public.listings;
  v_old_paths text[];
  v_changes jsonb;
begin
  perform private.assert_can_write('listing_edit');
  select * into v_listing from public.listings
  where id = p_listing_id and seller_id = auth.uid()
  for update;
  if v_listing.moderated_at is not null and p_image_paths is not null then
    raise exception '這則刊登已被下架，不能再新增或更換圖片';
  elsif v_listing.id is null or v_listing.moderated_at is not null then
    raise exception '找不到該刊登、無權限、或已結束';
  elsif coalesce(p_price, 0) <= 0 then
    raise exception '售價需大於 0';
  end if;

  v_changes := private.changed_fields(to_jsonb(v_listing), jsonb_build_object(
    'price', p_price,
    'negotiable', p_negotiable,
    'authenticity', p_authenticity,
    'box_condition', p_box_condition,
    'opened_state', p_opened_state,
    'box_state', p_box_state,
    'disclosures', coalesce(p_disclosures, '{}'),
    'trade_methods', p_trade_methods,
    'meetup_area', p_meetup_area,
    'description', p_description
  ));
  if p_image_paths is not null then
    v_old_paths := array(
      select storage_path from public.listing_images where listing_id = p_listing_id
      order by sort_order
    );
    if p_image_paths <> v_old_paths then
      perform private.write_listing_images(p_listing_id, p_image_paths);
      v_changes := v_changes || jsonb_build_object('images', jsonb_build_object(
        'before', cardinality(v_old_paths), 'after', cardinality(p_image_paths)
      ));
    end if;
  end if;
  if v_changes = '{}' then
    return;
  end if;

  update public.listings set
    price = p_price,
    negotiable = p_negotiable,
    authenticity = p_authenticity,
    box_condition = p_box_condition,
    opened = p_opened,
    opened_state = p_opened_state,
    box_state = p_box_state,
    disclosures = coalesce(p_disclosures, '{}'),
    trade_methods = p_trade_methods,
    meetup_area = p_meetup_area,
    description = p_description,
    edited_at = now()
  where id = p_listing_id;
  insert into public.listing_revisions (listing_id, editor_id, changes)
  values (p_listing_id, auth.uid(), v_changes);
end
$$;
grant execute on function public.update_listing_with_images(
  uuid, integer, boolean, text, text, boolean, text[], text, text, text[], text, text, text[]
) to authenticated;

-- Browsing --------------------------------------------------------------------------------------

-- The listings on offer that match. Without settings of its own, so that the planner folds it into
-- the caller's query, with only the filters that are given.
create function private.listings_on_offer(
  p_q text, p_scale text, p_cat text, p_catalog_item_id uuid
) returns table (id uuid, created_at timestamptz)
language sql stable as $$
  select l.id, l.created_at
  from public.listings l left join public.catalog_items c on c.id = l.catalog_item_id
  where l.status = 'active' and l.moderated_at is null
    and (p_scale is null or coalesce(l.scale, c.scale) = p_scale)
    and (p_cat is null or c.category = p_cat)
    and (p_catalog_item_id is null or l.catalog_item_id = p_catalog_item_id)
    and (p_q is null or strpos(
      lower(concat_ws(e'\n', c.search_text, l.custom_name, l.description)), lower(p_q)
    ) > 0)
$$;

-- The photos of a listing, the thumbnail first.
create function private.listing_photos(p_listing uuid) returns jsonb
language sql stable set search_path = '' as $$
  select coalesce(jsonb_agg(
    jsonb_build_object('storage_path', storage_path, 'sort_order', sort_order) order by sort_order
  ), '[]')
  from public.listing_images where listing_id = p_listing
$$;

-- A page of the listings on offer for members, newest first.
create function public.browse_listings(
  p_q text default null,
  p_scale text default null,
  p_cat text default null,
  p_cursor_created timestamptz default null,
  p_cursor_id uuid default null,
  p_limit integer default 20
) returns table (
  id uuid, price integer, created_at timestamptz, catalog_name text, custom_name text,
  resolved_scale text, images jsonb
)
language plpgsql stable security definer
set search_path = '' set plan_cache_mode = force_custom_plan as $$
begin
  perform private.assert_member();
  return query
    select l.id, l.price, l.created_at, c.name, l.custom_name, coalesce(l.scale, c.scale),
      private.listing_photos(l.id)
    from (
      select offer.id from private.listings_on_offer(p_q, p_scale, p_cat, null) offer
      where p_cursor_id is null or (offer.created_at, offer.id) < (p_cursor_created, p_cursor_id)
      order by offer.created_at desc, offer.id desc
      limit private.page_size(p_limit, 20, 100)
    ) page
    join public.listings l on l.id = page.id
    left join public.catalog_items c on c.id = l.catalog_item_id
    order by l.created_at desc, l.id desc;
end
$$;
grant execute on function
  public.browse_listings(text, text, text, timestamptz, uuid, integer)
to authenticated;

-- A listing as signed-out readers see it: nothing about the meeting place or the seller's ratings.
create function private.public_listing(p_listing public.listings) returns jsonb
language sql stable set search_path = '' as $$
  select jsonb_build_object(
    'id', p_listing.id,
    'price', p_listing.price,
    'created_at', p_listing.created_at,
    'edited_at', p_listing.edited_at,
    'status', p_listing.status,
    'custom_name', p_listing.custom_name,
    'catalog_name', c.name,
    'scale', p_listing.scale,
    'catalog_scale', c.scale,
    'resolved_scale', coalesce(p_listing.scale, c.scale),
    'negotiable', p_listing.negotiable,
    'authenticity', p_listing.authenticity,
    'opened_state', p_listing.opened_state,
    'box_state', p_listing.box_state,
    'disclosures', p_listing.disclosures,
    'joint_note', p_listing.joint_note,
    'accessories_complete', p_listing.accessories_complete,
    'box_condition', p_listing.box_condition,
    'opened', p_listing.opened,
    'trade_methods', p_listing.trade_methods,
    'description', p_listing.description,
    'images', private.listing_photos(p_listing.id),
    'seller', jsonb_build_object(
      'id', s.id, 'username', s.username, 'display_name', s.display_name, 'avatar_url', s.avatar_url
    ),
    'catalog', case when c.id is not null then jsonb_build_object(
      'id', c.id, 'name', c.name, 'brand', c.brand, 'series', c.series, 'scale', c.scale
    ) end,
    'group', case when g.id is not null then jsonb_build_object(
      'id', g.id, 'take_all_price', g.take_all_price
    ) end
  )
  from public.profiles s
  left join public.catalog_items c on c.id = p_listing.catalog_item_id
  left join public.listing_groups g on g.id = p_listing.group_id
  where s.id = p_listing.seller_id
$$;

-- A page of the listings on offer for signed-out readers, newest first, with the number of all.
create function public.get_public_listings(
  p_q text default null,
  p_scale text default null,
  p_cat text default null,
  p_catalog_item_id uuid default null,
  p_cursor jsonb default null,
  p_limit integer default 20
) returns jsonb
language plpgsql stable security definer
set search_path = '' set plan_cache_mode = force_custom_plan as $$
declare
  v_limit constant integer := private.page_size(p_limit, 20, 60);
  v_cursor_created constant timestamptz := p_cursor ->> 'created_at';
  v_cursor_id constant uuid := p_cursor ->> 'id';
  v_records jsonb;
begin
  select jsonb_agg(private.public_listing(l) order by l.created_at desc, l.id desc)
  into v_records
  from (
    select offer.id
    from private.listings_on_offer(p_q, p_scale, p_cat, p_catalog_item_id) offer
    where p_cursor is null or (offer.created_at, offer.id) < (v_cursor_created, v_cursor_id)
    order by offer.created_at desc, offer.id desc
    limit v_limit + 1
  ) page
  join public.listings l on l.id = page.id;
  return private.keyset_page(v_records, v_limit, 'created_at') || jsonb_build_object(
    'total', (
      select count(*) from private.listings_on_offer(p_q, p_scale, p_cat, p_catalog_item_id)
    )
  );
end
$$;

-- One listing for signed-out readers, while it is on offer.
create function public.get_public_listing(p_id uuid) returns jsonb
language sql stable security definer set search_path = '' as $$
  select coalesce(
    (
      select jsonb_build_object('available', true, 'listing', private.public_listing(l))
      from public.listings l
      where l.id = p_id and l.status = 'active' and l.moderated_at is null
    ),
    jsonb_build_object('available', false)
  )
$$;

grant execute on function
  public.get_public_listings(text, text, text, uuid, jsonb, integer),
  public.get_public_listing(uuid)
to anon, authenticated;

-- Wish-list alerts ------------------------------------------------------------------------------

-- Trigger: tells members who want this product, or one of its other versions, of a new listing.
create function private.notify_wishers() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform private.notify_member(wisher.user_id, 'wishlist_match', jsonb_build_object(
    'catalog_item_id', new.catalog_item_id,
    'listing_id', new.id,
    'item_name', (select name from public.catalog_items where id = new.catalog_item_id),
    'price', new.price
  ))
  from (
    select distinct user_id from public.collection_items
    where status = 'wanted'
      and catalog_item_id = any (
        array(select id from private.catalog_versions(new.catalog_item_id)) || new.catalog_item_id
      )
      and notify_on_listing
      and (catalog_item_id = new.catalog_item_id or notify_other_versions)
  ) wisher
  where wisher.user_id <> new.seller_id
    and not private.blocked_between(wisher.user_id, new.seller_id);
  return null;
end
$$;
create trigger notify_wishers after insert on public.listings
  for each row when (new.status = 'active' and new.catalog_item_id is not null)
  execute function private.notify_wishers();
