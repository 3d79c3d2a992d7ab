-- Ratings that the two sides of a finished deal, group order or auction give each other.

create table public.reviews (
  id uuid primary key default gen_random_uuid(),
  deal_id uuid references public.deals (id) on delete cascade,
  group_order_id uuid references public.group_orders (id) on delete cascade,
  auction_id uuid references public.auctions (id) on delete cascade,
  reviewer_id uuid references public.profiles (id) on delete set null,
  reviewee_id uuid references public.profiles (id) on delete set null,
  rating smallint not null check (rating between 1 and 5),
  body text check (char_length(body) <= 1000),
  -- What was traded, by its name at that time.
  item_label text,
  reviewee_role text not null check (reviewee_role in ('seller', 'buyer')),
  created_at timestamptz not null default now(),
  check (num_nonnulls(deal_id, group_order_id, auction_id) = 1)
);
create unique index on public.reviews (deal_id, reviewer_id, reviewee_id)
  where deal_id is not null;
create unique index on public.reviews (group_order_id, reviewer_id, reviewee_id)
  where group_order_id is not null;
create unique index on public.reviews (auction_id, reviewer_id, reviewee_id)
  where auction_id is not null;
create index on public.reviews (reviewee_id, created_at desc, id desc);
create index on public.reviews (reviewer_id);

select private.protect_table('public.reviews');
grant select,
  insert (deal_id, group_order_id, auction_id, reviewer_id, reviewee_id, rating, body)
  on public.reviews to authenticated;
create policy read on public.reviews for select to authenticated using (true);
create policy write on public.reviews for insert to authenticated
  with check (reviewer_id = (select auth.uid()));

create trigger guard_write before insert on public.reviews
  for each row execute function private.guard_write('review');

-- Trigger: requires a finished trade between the reviewer and the reviewed member. Sets the name of
-- the traded item and the role of the reviewed member.
create function private.match_review_to_trade() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_trade record;
begin
  if new.deal_id is not null then
    select d.seller_id as seller, d.buyer_id as buyer, coalesce(c.name, l.custom_name) as label
    into v_trade
    from public.deals d
    left join public.listings l on l.id = d.listing_id
    left join public.catalog_items c on c.id = l.catalog_item_id
    where d.id = new.deal_id and d.status = 'completed';
  elsif new.group_order_id is not null then
    select o.organizer_id as seller, j.joiner_id as buyer, o.title as label
    into v_trade
    from public.group_orders o
    join public.group_order_joins j on j.group_order_id = o.id
    where o.id = new.group_order_id
      and o.status = 'closed'
      and j.joiner_id in (new.reviewer_id, new.reviewee_id);
  else
    select seller_id as seller, leader_id as buyer, title as label
    into v_trade
    from public.auctions
    where id = new.auction_id and status = 'ended';
  end if;

  new.reviewee_role := case
    when (new.reviewee_id, new.reviewer_id) = (v_trade.seller, v_trade.buyer) then 'seller'
    when (new.reviewee_id, new.reviewer_id) = (v_trade.buyer, v_trade.seller) then 'buyer'
  end;
  if new.reviewee_role is null then
    raise exception 'reviews need a finished trade between the two' using errcode = '42501';
  end if;
  new.item_label := v_trade.label;
  return new;
end
$$;
create trigger match_trade before insert on public.reviews
  for each row execute function private.match_review_to_trade();

-- Trigger: recalculates the rating of the reviewed member. Locks the profile first, so that two
-- concurrent reviews don't miss each other.
create function private.count_ratings() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_member constant uuid := case when tg_op = 'DELETE' then old.reviewee_id else new.reviewee_id end;
begin
  perform from public.profiles where id = v_member for no key update;
  update public.profiles set (rating_avg, rating_count) = (
    select avg(rating), count(*) from public.reviews where reviewee_id = v_member
  ) where id = v_member;
  return null;
end
$$;
create trigger count_ratings after insert or delete on public.reviews
  for each row execute function private.count_ratings();
