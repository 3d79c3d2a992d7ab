-- What signed-out readers get to see of posts, comments and members.

-- A page of posts as feed items, in one of the orders `newest`, `activity`, `hot` and `random`.
-- Profile-only posts are included only when one author or one post is requested.
create function public.get_public_web_posts(
  p_limit integer default 20, p_cursor jsonb default null, p_sort text default 'newest',
  p_seed text default null, p_search text default null, p_cat text default null,
  p_scale text default null, p_post_type text default null, p_author uuid default null,
  p_id uuid default null, p_sale_only boolean default false
) returns jsonb
language plpgsql stable security definer set search_path = ''
set plan_cache_mode = force_custom_plan as $$
declare
  v_limit constant integer := private.page_size(p_limit, 20, 60);
  v_sale_only constant boolean := coalesce(p_sale_only, false);
  v_seed constant text := coalesce(p_cursor ->> 'seed', p_seed, gen_random_uuid()::text);
  v_offset constant integer := greatest(coalesce((p_cursor ->> 'offset')::integer, 0), 0);
  v_after constant timestamptz := p_cursor ->> 'ts';
  v_after_id constant uuid := p_cursor ->> 'id';
  v_ids uuid[];
  v_times timestamptz[];
  v_next jsonb;
begin
  -- One extra post tells whether there is another page.
  if p_id is not null then
    v_ids := array(select id from public.posts where id = p_id and status = 'active');
  elsif p_sort = 'random' then
    v_ids := array(select * from private.random_post_ids(
      v_seed, v_limit + 1, v_offset, '{}', p_cat, p_search, p_scale, p_post_type, p_author, v_sale_only
    ));
    v_next := jsonb_build_object('seed', v_seed, 'offset', v_offset + v_limit);
  else
    select array_agg(id), array_agg(sort_val) into v_ids, v_times from (
      select p.id, p.sort_val
      from private.listed_posts(
        p_sort, '{}', p_cat, p_search, p_scale, p_post_type, p_author, v_sale_only
      ) p
      where v_after is null or (p.sort_val, p.id) < (v_after, v_after_id)
      order by p.sort_val desc, p.id desc
      limit v_limit + 1
    ) as page;
    v_next := jsonb_build_object('ts', v_times[v_limit], 'id', v_ids[v_limit]);
  end if;
  return jsonb_build_object(
    'items', (
      select coalesce(jsonb_agg(item), '[]') from private.feed_items(v_ids[1:v_limit])
    ),
    'next_cursor', case when cardinality(v_ids) > v_limit then v_next end
  );
end
$$;

-- A member's pinned posts in their order.
create function public.get_public_web_pinned_posts(p_user uuid) returns jsonb
language sql stable security definer set search_path = '' as $$
  select coalesce(jsonb_agg(item), '[]') from private.feed_items(array(
    select id from public.posts
    where author_id = p_user and status = 'active' and sort_index is not null
    order by sort_index, created_at desc, id desc
  ))
$$;

-- A page of a post's comments, oldest first.
create function public.get_public_web_comments(
  p_post uuid, p_limit integer default 20, p_cursor jsonb default null
) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare
  v_limit constant integer := private.page_size(p_limit, 20, 60);
  v_after constant timestamptz := coalesce((p_cursor ->> 'ts')::timestamptz, '-infinity');
  v_after_id constant uuid := coalesce(p_cursor ->> 'id', '00000000-0000-0000-0000-000000000000');
  v_records jsonb;
begin
  select jsonb_agg(jsonb_build_object(
    'id', c.id, 'post_id', c.post_id, 'author_id', c.author_id, 'body', c.body,
    'image_path', c.image_path, 'image_w', c.image_w, 'image_h', c.image_h,
    'parent_id', c.parent_id, 'like_count', c.like_count, 'status', c.status,
    'created_at', c.created_at, 'edited_at', c.edited_at,
    'profiles', jsonb_build_object(
      'username', a.username, 'display_name', a.display_name, 'avatar_url', a.avatar_url
    )
  ) order by c.created_at, c.id) into v_records
  from (
    select * from public.comments
    where post_id = p_post and status = 'active' and (created_at, id) > (v_after, v_after_id)
      and exists (select from public.posts where id = p_post and status = 'active')
    order by created_at, id limit v_limit + 1
  ) c
  join public.profiles a on a.id = c.author_id;
  return private.keyset_page(v_records, v_limit, 'ts');
end
$$;

-- A page of members, newest first. Banned members and those without categories are left out.
create function public.get_public_web_users(
  p_limit integer default 30, p_before jsonb default null, p_search text default null
) returns jsonb
language plpgsql stable security definer set search_path = ''
set plan_cache_mode = force_custom_plan as $$
declare
  v_limit constant integer := private.page_size(p_limit, 30, 60);
  v_before constant timestamptz := p_before ->> 'ts';
  v_before_id constant uuid := p_before ->> 'id';
  v_records jsonb;
begin
  select jsonb_agg(to_jsonb(m) order by m.created_at desc, m.id desc) into v_records
  from (
    select id, username, display_name, avatar_url, created_at from public.profiles
    where main_categories <> '{}' and not is_banned
      and (
        p_search is null
        or username ilike any (private.search_patterns(p_search))
        or display_name ilike any (private.search_patterns(p_search))
      )
      and (v_before is null or (created_at, id) < (v_before, v_before_id))
    order by created_at desc, id desc limit v_limit + 1
  ) m;
  return private.keyset_page(v_records, v_limit, 'ts');
end
$$;

-- A member's public profile by id or user name; null if there is none, and for members who are
-- banned or have no categories.
create function public.get_public_web_profile(p_user uuid default null, p_username text default null)
returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_build_object(
    'profile', jsonb_build_object(
      'id', m.id, 'username', m.username, 'display_name', m.display_name,
      'avatar_url', m.avatar_url, 'bio', m.bio, 'city', m.city,
      'main_categories', m.main_categories, 'post_layout', m.post_layout,
      'rating_avg', m.rating_avg, 'rating_count', m.rating_count,
      'active_title_code', m.active_title_code, 'active_title_code2', m.active_title_code2,
      'founding_host', m.founding_host
    ),
    'stats', jsonb_build_object(
      'followers', (select count(*) from public.follows where followee_id = m.id),
      'following', (select count(*) from public.follows where follower_id = m.id),
      'posts', (select count(*) from public.posts where author_id = m.id and status = 'active'),
      'receivedLikes', private.received_likes(m.id)
    ),
    'links', (
      select coalesce(jsonb_agg(jsonb_build_object(
        'provider', l.provider, 'handle', l.handle, 'url', l.url
      ) order by l.provider), '[]')
      from public.profile_links l where l.user_id = m.id
    )
  )
  from public.profiles m
  where (m.id = p_user or m.username = p_username) and m.main_categories <> '{}' and not m.is_banned
  limit 1
$$;

-- The active categories.
create function public.get_public_web_categories() returns jsonb
language sql stable security definer set search_path = '' as $$
  select coalesce(jsonb_agg(to_jsonb(c) order by sort_order, code), '[]')
  from public.categories c where active
$$;

grant execute on function
  public.get_public_web_posts(
    integer, jsonb, text, text, text, text, text, text, uuid, uuid, boolean
  ),
  public.get_public_web_pinned_posts(uuid),
  public.get_public_web_comments(uuid, integer, jsonb),
  public.get_public_web_users(integer, jsonb, text),
  public.get_public_web_profile(uuid, text),
  public.get_public_web_categories()
to anon, authenticated;
