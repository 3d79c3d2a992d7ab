-- Feeds and discover: which posts a list shows, in which order, and the formats in which they are
-- returned.

-- Formats ---------------------------------------------------------------------------------------

-- Returns posts with everything that feed and detail screens show, in the order of the ids. RLS
-- does not apply here: callers pass only ids that the reader may see. Catalog items that are not
-- approved are included only for the member who proposed them.
create function private.feed_items(p_ids uuid[]) returns table (id uuid, item jsonb)
language plpgsql stable security definer set search_path = '' as $$
begin
  return query
  select p.id, jsonb_build_object(
    'id', p.id, 'author_id', p.author_id, 'caption', p.caption, 'post_type', p.post_type,
    'like_count', p.like_count, 'comment_count', p.comment_count, 'status', p.status,
    'created_at', p.created_at, 'activity_at', p.activity_at, 'updated_at', p.updated_at,
    'edited_at', p.edited_at, 'categories', p.categories, 'hashtags', p.hashtags,
    'scale', p.scale, 'is_nsfw', p.is_nsfw, 'engagement', p.engagement,
    'sort_index', p.sort_index, 'profile_only', p.profile_only, 'for_sale', p.for_sale,
    'sale_price', p.sale_price, 'sale_negotiable', p.sale_negotiable,
    'profiles', (
      select jsonb_build_object(
        'username', a.username, 'display_name', a.display_name, 'avatar_url', a.avatar_url
      ) from public.profiles a where a.id = p.author_id
    ),
    'post_images', (
      select coalesce(jsonb_agg(jsonb_build_object(
        'storage_path', i.storage_path, 'width', i.width, 'height', i.height, 'crop', i.crop,
        'sort_order', i.sort_order
      ) order by i.sort_order), '[]') from public.post_images i where i.post_id = p.id
    ),
    'post_videos', (
      select coalesce(jsonb_agg(jsonb_build_object(
        'provider', v.provider, 'video_id', v.video_id, 'sort_order', v.sort_order,
        'is_short', v.is_short
      ) order by v.sort_order), '[]') from public.post_videos v where v.post_id = p.id
    ),
    'post_catalog_tags', (
      select coalesce(jsonb_agg(jsonb_build_object('catalog_items', jsonb_build_object(
        'id', c.id, 'name', c.name, 'brand', c.brand, 'scale', c.scale, 'series', c.series,
        'category', c.category
      )) order by t.sort_order), '[]')
      from public.post_catalog_tags t join public.catalog_items c on c.id = t.catalog_item_id
      where t.post_id = p.id and (c.status = 'approved' or c.submitted_by = auth.uid())
    )
  )
  from unnest(p_ids) with ordinality as wanted (id, place)
  join public.posts p on p.id = wanted.id
  order by place;
end
$$;
grant execute on function private.feed_items(uuid[]) to authenticated;

-- Posts in the order of the ids as tiles of a grid, each with its cover.
create function private.post_tiles(p_ids uuid[]) returns table (
  id uuid, thumb text, crop jsonb, multi boolean, img_w integer, img_h integer, is_nsfw boolean,
  caption text
)
language plpgsql stable security definer set search_path = '' as $$
begin
  return query
  select p.id, cover.storage_path, cover.crop,
    exists (select from public.post_images i where i.post_id = p.id and i.id <> cover.id),
    cover.width, cover.height, p.is_nsfw, p.caption
  from unnest(p_ids) with ordinality as wanted (id, place)
  join public.posts p on p.id = wanted.id
  left join lateral (
    select * from public.post_images i where i.post_id = p.id order by i.sort_order limit 1
  ) as cover on true
  order by place;
end
$$;

-- Sort orders -----------------------------------------------------------------------------------

-- The posts that a list may show, with the time to sort them by. Null filters are ignored.
-- Profile-only posts appear only in lists of one author.
-- The function has no `set` clause, so that Postgres can inline it into the calling query, use the
-- matching index, and skip the join with `posts` if no filter needs it. Callers set
-- `force_custom_plan`, to get a plan for the filters in use.
create function private.listed_posts(
  p_sort text, p_left_out uuid[], p_cat text, p_search text, p_scale text,
  p_post_type text default null, p_author uuid default null, p_sale_only boolean default false
) returns table (id uuid, sort_val timestamptz, shuffle double precision)
language sql stable as $$
  select place.post_id,
    case p_sort
      when 'activity' then place.activity_at when 'hot' then place.hot_at else place.created_at
    end,
    place.shuffle
  from private.post_places place left join public.posts p on p.id = place.post_id
  where place.category = coalesce(p_cat, '')
    and (p_author is not null or not place.profile_only)
    and place.author_id <> all (p_left_out)
    and (p_scale is null or place.scale = p_scale)
    and (p_search is null or p.caption ilike any (private.search_patterns(p_search)))
    and (p_post_type is null or p.post_type = p_post_type)
    and (p_author is null or p.author_id = p_author)
    and (not p_sale_only or p.for_sale)
$$;

-- The authors whose posts a list leaves out: members with a block between them and the caller and,
-- if there is no filter, the news account. The app itself mixes news into some of the lists.
create function private.left_out_authors(p_filtered boolean) returns uuid[]
language sql stable security definer set search_path = '' as $$
  select case
    when p_filtered then private.hidden_member_ids()
    else array_remove(
      private.hidden_member_ids() || private.setting('news_account_id')::uuid, null
    )
  end
$$;

-- A page of post ids in a random order that depends only on the seed. It reads the stored `shuffle`
-- order from a starting point that the seed determines, continues from the beginning after the end,
-- and then shuffles each stretch of 30 posts by the seed.
create function private.random_post_ids(
  p_seed text, p_limit integer, p_offset integer, p_left_out uuid[], p_cat text, p_search text,
  p_scale text, p_post_type text default null, p_author uuid default null,
  p_sale_only boolean default false
) returns setof uuid
language plpgsql stable security definer set search_path = ''
set plan_cache_mode = force_custom_plan as $$
declare
  v_stretch constant integer := 30;
  v_start constant double precision :=
    ('x' || left(md5(p_seed), 8))::bit(32)::bigint / 4294967296.0;
  -- Reads on to the end of the stretch that contains the last post of the page.
  v_steps constant integer := ((p_offset + p_limit - 1) / v_stretch + 1) * v_stretch;
  v_walk uuid[];
begin
  v_walk := array(
    select p.id
    from private.listed_posts(
      'newest', p_left_out, p_cat, p_search, p_scale, p_post_type, p_author, p_sale_only
    ) p
    where p.shuffle >= v_start
    order by p.shuffle, p.id limit v_steps
  );
  if cardinality(v_walk) < v_steps then
    v_walk := v_walk || array(
      select p.id
      from private.listed_posts(
        'newest', p_left_out, p_cat, p_search, p_scale, p_post_type, p_author, p_sale_only
      ) p
      where p.shuffle < v_start
      order by p.shuffle, p.id limit v_steps - cardinality(v_walk)
    );
  end if;
  return query
  select step.id
  from unnest(v_walk[p_offset / v_stretch * v_stretch + 1:]) with ordinality as step (id, place)
  order by (place - 1) / v_stretch, md5(p_seed || step.id::text), step.id
  offset p_offset % v_stretch limit p_limit;
end
$$;

-- The number of rows to return: the requested or the default one, from 1 to `p_most`.
create function private.page_size(p_limit integer, p_default integer, p_most integer) returns integer
language sql immutable set search_path = '' as $$
  select least(greatest(coalesce(p_limit, p_default), 1), p_most)
$$;

-- For members -----------------------------------------------------------------------------------

-- A page of the random order as tiles.
create function public.get_discover_random_posts(
  p_seed text, p_limit integer, p_offset integer default 0,
  p_cat text default null, p_search text default null, p_scale text default null
) returns table (
  id uuid, thumb text, crop jsonb, multi boolean, img_w integer, img_h integer, is_nsfw boolean,
  caption text
)
language plpgsql stable security definer set search_path = '' as $$
begin
  perform private.assert_member();
  return query select * from private.post_tiles(array(
    select * from private.random_post_ids(
      coalesce(p_seed, ''), private.page_size(p_limit, 30, 100), greatest(coalesce(p_offset, 0), 0),
      private.left_out_authors(coalesce(p_cat, p_search, p_scale) is not null),
      p_cat, p_search, p_scale
    )
  ));
end
$$;
grant execute on function public.get_discover_random_posts(text, integer, integer, text, text, text)
  to authenticated;

-- A page of ids by newest post or latest activity.
create function public.get_discover_sorted_posts_keyset(
  p_sort text, p_limit integer, p_cursor_val timestamptz default null, p_cursor_id uuid default null
) returns table (id uuid, sort_val timestamptz)
language plpgsql stable security definer set search_path = ''
set plan_cache_mode = force_custom_plan as $$
declare
  v_left_out constant uuid[] := private.left_out_authors(false);
begin
  perform private.assert_member();
  return query
  select p.id, p.sort_val
  from private.listed_posts(p_sort, v_left_out, null, null, null) p
  where p_cursor_val is null or (p.sort_val, p.id) < (p_cursor_val, p_cursor_id)
  order by p.sort_val desc, p.id desc
  limit private.page_size(p_limit, 10, 100);
end
$$;
grant execute on function public.get_discover_sorted_posts_keyset(text, integer, timestamptz, uuid)
  to authenticated;

-- A page of the newest posts as tiles. This is a database function because RLS policies are checked
-- before an `ilike`, which then can't use its index.
create function public.get_discover_new_posts(
  p_limit integer, p_cat text default null, p_search text default null, p_scale text default null,
  p_cursor_created timestamptz default null, p_cursor_id uuid default null
) returns table (
  id uuid, thumb text, crop jsonb, multi boolean, img_w integer, img_h integer, is_nsfw boolean,
  caption text, created_at timestamptz
)
language plpgsql stable security definer set search_path = ''
set plan_cache_mode = force_custom_plan as $$
declare
  v_left_out constant uuid[] :=
    private.left_out_authors(coalesce(p_cat, p_search, p_scale) is not null);
begin
  perform private.assert_member();
  return query
  select tile.*, (select p.created_at from public.posts p where p.id = tile.id)
  from private.post_tiles(array(
    select place.id
    from private.listed_posts('newest', v_left_out, p_cat, null, p_scale) place
    join public.posts found on found.id = place.id
    where (p_search is null or found.caption ilike any (private.search_patterns(p_search)))
      and (p_cursor_id is null or (place.sort_val, place.id) < (p_cursor_created, p_cursor_id))
    order by place.sort_val desc, place.id desc
    limit private.page_size(p_limit, 30, 100)
  )) tile;
end
$$;
grant execute on function
  public.get_discover_new_posts(integer, text, text, text, timestamptz, uuid)
to authenticated;

-- The hottest posts as tiles, one page.
create function public.get_discover_hot_posts(
  p_cat text default null, p_search text default null, p_limit integer default 60,
  p_scale text default null
) returns table (
  id uuid, thumb text, crop jsonb, multi boolean, img_w integer, img_h integer, is_nsfw boolean,
  caption text
)
language plpgsql stable security definer set search_path = ''
set plan_cache_mode = force_custom_plan as $$
declare
  v_left_out constant uuid[] :=
    private.left_out_authors(coalesce(p_cat, p_search, p_scale) is not null);
begin
  perform private.assert_member();
  return query select * from private.post_tiles(array(
    select p.id from private.listed_posts('hot', v_left_out, p_cat, p_search, p_scale) p
    order by p.sort_val desc, p.id desc
    limit private.page_size(p_limit, 60, 100)
  ));
end
$$;
grant execute on function public.get_discover_hot_posts(text, text, integer, text) to authenticated;

-- The posts among these ids that the caller may see, with the caller's own like and save. It runs
-- with the caller's rights, so that RLS selects the posts.
create function public.get_feed_posts_by_ids(p_ids uuid[]) returns jsonb
language plpgsql stable set search_path = '' as $$
declare
  v_visible constant uuid[] := array(select id from public.posts where id = any (p_ids));
begin
  perform private.assert_member();
  return (
    select coalesce(jsonb_agg(item || jsonb_build_object(
      'liked_by_me', exists (
        select from public.post_likes l where l.post_id = f.id and l.user_id = (select auth.uid())
      ),
      'saved_by_me', exists (
        select from public.saved_posts s where s.post_id = f.id and s.user_id = (select auth.uid())
      )
    )), '[]')
    from private.feed_items(v_visible) f
  );
end
$$;
grant execute on function public.get_feed_posts_by_ids(uuid[]) to authenticated;

-- The cached number of posts per category. It is valid for 100 times as long as it took to compute,
-- so that computing it never takes more than about 1 % of the time, however large the community is.
create table private.category_usage (
  counts jsonb not null,
  expires_at timestamptz not null
);

-- How many posts each category holds.
create function public.get_category_usage_counts() returns table (category text, cnt bigint)
language plpgsql security definer set search_path = '' as $$
declare
  v_started constant timestamptz := clock_timestamp();
  v_counts jsonb;
begin
  perform private.assert_member();
  if not exists (select from private.category_usage where expires_at > v_started)
    and pg_try_advisory_xact_lock(hashtextextended('category usage', 0))
  then
    select coalesce(jsonb_object_agg(code, posts), '{}') into v_counts from (
      select code, count(*) as posts from public.posts, unnest(categories) as code
      where status = 'active' and not profile_only
      group by code
    ) as counted;
    delete from private.category_usage where true;
    insert into private.category_usage (counts, expires_at)
    values (v_counts, clock_timestamp() + 100 * (clock_timestamp() - v_started));
  end if;
  return query
  select code, posts::bigint
  from private.category_usage, jsonb_each_text(counts) as counted (code, posts);
end
$$;
grant execute on function public.get_category_usage_counts() to authenticated;
