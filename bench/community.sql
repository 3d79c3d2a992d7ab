-- Defines `pg_temp.make_community(posts)`. However large the community is, each member is about
-- equally active. The first member is the reader.

-- Returns the id of the n-th row of a kind, so that rows can refer to each other without a look-up.
create function pg_temp.id_of(p_kind text, p_n bigint) returns uuid
language sql immutable as $$
  select md5(p_kind || p_n)::uuid
$$;

-- Returns the id of a random row among the first `p_count` of a kind. Volatile: each call returns
-- another one.
create function pg_temp.any_of(p_kind text, p_count integer) returns uuid
language sql volatile as $$
  select pg_temp.id_of(p_kind, 1 + floor(random() * p_count)::integer)
$$;

-- Returns a random time in the last two years.
create function pg_temp.any_time() returns timestamptz
language sql volatile as $$
  select date_trunc('milliseconds', now() - random() * interval '730 days')
$$;

create function pg_temp.make_community(p_posts integer) returns void
language plpgsql as $$
declare
  v_members constant integer := p_posts / 20;
  v_items constant integer := p_posts / 20;
  v_listings constant integer := p_posts / 5;
  v_trades constant integer := p_posts / 50;
  v_reader constant uuid := pg_temp.id_of('member', 1);
  v_news constant uuid := private.setting('news_account_id');
  v_categories constant text[] := array(select code from public.categories order by sort_order);
  v_scales constant text[] := '{1/12,1/6,1/8,1/144,1/100,6吋,7吋,無比例}';
begin
  -- Turns off triggers and foreign keys: the rows are already complete and refer to existing ones.
  set local session_replication_role = replica;
  perform setseed(0.5);

  insert into auth.users (id, email, created_at)
  select pg_temp.id_of('member', n), 'member' || n || '@example.com', now() - interval '3 years'
  from generate_series(1, v_members) n
  union all select v_news, 'news@example.com', now();

  insert into public.profiles (id, username, display_name, main_categories, created_at)
  select pg_temp.id_of('member', n), 'member' || n, '玩家' || n, v_categories[1:2],
    pg_temp.any_time()
  from generate_series(1, v_members) n
  union all select v_news, 'news', '新品情報', v_categories[1:1], now();

  insert into public.follows (follower_id, followee_id, created_at)
  select pg_temp.id_of('member', n), pg_temp.any_of('member', v_members), pg_temp.any_time()
  from generate_series(1, v_members) n, generate_series(1, 30)
  on conflict do nothing;

  insert into public.catalog_items (id, category, name, brand, series, scale, status, created_at)
  select pg_temp.id_of('item', n), v_categories[1 + floor(random() ^ 3 * 124)],
    '可動模型 ' || n, 'Brand ' || n % 60, 'Series ' || n % 400, v_scales[1 + n % 8], 'approved',
    pg_temp.any_time()
  from generate_series(1, v_items) n;

  -- A few categories hold most of the posts; one post in fifty is news. Only five posts mention the
  -- "gold edition".
  insert into public.posts (
    id, author_id, caption, categories, scale, is_nsfw, profile_only, for_sale, sale_price,
    like_count, comment_count, created_at, activity_at
  )
  select pg_temp.id_of('post', n),
    case when n % 50 = 7 then v_news else pg_temp.id_of('member', 1 + n % v_members) end,
    '今天入手的模型，第 ' || n || ' 張照片 #擺拍 '
      || repeat('塗裝和關節都很棒，燈光用了兩盞。', n % 4)
      || case when n % (p_posts / 5) = 3 then 'gold edition' else '' end,
    array[
      v_categories[1 + floor(random() ^ 3 * 62)], v_categories[63 + floor(random() ^ 3 * 62)]
    ],
    v_scales[1 + n % 8], n % 40 = 0, n % 30 = 0, n % 25 = 0, case when n % 25 = 0 then 500 end,
    3, 1, made.at, made.at + random() * (now() - made.at)
  from generate_series(1, p_posts) n, lateral (select pg_temp.any_time() as at where n > 0) made;

  insert into private.post_places
  select id, category, author_id, profile_only, scale, created_at, activity_at, hot_at, shuffle
  from public.posts, unnest(categories || ''::text) as category;

  insert into public.post_images (post_id, storage_path, width, height, sort_order)
  select pg_temp.id_of('post', n), pg_temp.id_of('member', 1 + n % v_members) || '/' || n || '.jpg',
    1200, 1600, place
  from generate_series(1, p_posts) n, generate_series(0, n % 3) place;

  insert into public.post_catalog_tags (post_id, catalog_item_id)
  select pg_temp.id_of('post', n), pg_temp.any_of('item', v_items)
  from generate_series(1, p_posts) n;

  insert into public.post_likes (post_id, user_id, created_at)
  select pg_temp.id_of('post', n), pg_temp.any_of('member', v_members), pg_temp.any_time()
  from generate_series(1, p_posts) n, generate_series(1, 3)
  on conflict do nothing;

  insert into public.comments (post_id, author_id, body, created_at)
  select pg_temp.id_of('post', n), pg_temp.any_of('member', v_members), '好帥！', pg_temp.any_time()
  from generate_series(1, p_posts) n;

  insert into public.collection_items (user_id, catalog_item_id, status, is_public, created_at)
  select pg_temp.id_of('member', n), pg_temp.any_of('item', v_items), 'owned', true,
    pg_temp.any_time()
  from generate_series(1, v_members) n, generate_series(1, 20);

  insert into public.listings (
    id, seller_id, catalog_item_id, price, negotiable, authenticity, trade_methods, description,
    status, created_at
  )
  select pg_temp.id_of('listing', n), pg_temp.any_of('member', v_members),
    pg_temp.any_of('item', v_items), 100 + n % 5000, false, 'official', '{seven_eleven}',
    '只拆開拍照，配件齊全'
      || case when n % (v_listings / 5) = 1 then 'gold edition' else '' end,
    case when n % 3 = 0 then 'sold' else 'active' end, pg_temp.any_time()
  from generate_series(1, v_listings) n;
  perform private.refresh_offer(id) from public.listings;
  insert into public.listing_images (listing_id, storage_path, sort_order)
  select pg_temp.id_of('listing', n), v_reader || '/' || n || '.jpg', place
  from generate_series(1, v_listings) n, generate_series(0, 2) place;
  update public.listings set featured_until = now() + interval '1 day', featured_weight = 1
  where id = any (array(select pg_temp.id_of('listing', n) from generate_series(1, 10) n));

  insert into public.auctions (
    id, seller_id, catalog_item_id, title, payment_methods, start_price, min_increment, ends_at, status
  )
  select pg_temp.id_of('auction', n), pg_temp.any_of('member', v_members),
    pg_temp.any_of('item', v_items), '競標 ' || n, '{meetup}', 100, 10,
    now() + (random() - 0.7) * interval '20 days', 'open'
  from generate_series(1, v_trades) n;
  update public.auctions set status = 'ended' where ends_at < now();

  insert into public.group_orders (
    id, organizer_id, title, unit_price, payment_methods, close_at, visibility
  )
  select pg_temp.id_of('order', n), pg_temp.any_of('member', v_members), '團購 ' || n, 900,
    '{bank_transfer}', now() + (random() - 0.7) * interval '20 days', 'public'
  from generate_series(1, v_trades) n;
  update public.group_orders set status = 'closed' where close_at < now();

  insert into public.wanted_posts (
    requester_id, catalog_item_id, title, trade_methods, status, created_at
  )
  select pg_temp.any_of('member', v_members), pg_temp.any_of('item', v_items), '徵求 ' || n,
    '{meetup}', case when n % 2 = 0 then 'closed' else 'open' end, pg_temp.any_time()
  from generate_series(1, v_trades) n;

  -- Ten conversations for each member: with the next five members, and with the five before.
  insert into public.conversations (id, type, dm_key, updated_at)
  select pg_temp.id_of('chat', n), 'dm', 'chat ' || n, pg_temp.any_time()
  from generate_series(0, v_members * 5 - 1) n;
  insert into public.conversation_members (conversation_id, user_id, accepted_at)
  select pg_temp.id_of('chat', n),
    pg_temp.id_of('member', 1 + (n / 5 + side * (1 + n % 5)) % v_members), now()
  from generate_series(0, v_members * 5 - 1) n, generate_series(0, 1) side;
  insert into public.chat_messages (conversation_id, sender_id, body, created_at)
  select pg_temp.id_of('chat', n), pg_temp.id_of('member', 1 + (n / 5) % v_members), '還在嗎？',
    pg_temp.any_time()
  from generate_series(0, v_members * 5 - 1) n, generate_series(1, 5);

  insert into public.notifications (user_id, type, payload, is_read, created_at)
  select pg_temp.id_of('member', n), 'like', jsonb_build_object(
    'post_id', pg_temp.any_of('post', p_posts), 'actor_id', pg_temp.any_of('member', v_members)
  ), place > 5, pg_temp.any_time()
  from generate_series(1, v_members) n, generate_series(1, 60) place;
end
$$;
