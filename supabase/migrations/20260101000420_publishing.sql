-- Publishing and editing posts, their sale marking and pinned order, editing comments.

-- Validates the content of a post. The app recognises these errors by their messages. Images that
-- the edited post contains already may lack a width and height.
create function private.assert_post_content(
  p_images jsonb, p_tags uuid[], p_videos jsonb, p_scale text, p_edited_post uuid default null
) returns void
language plpgsql stable security definer set search_path = '' as $$
declare
  v_images constant integer :=
    case when jsonb_typeof(p_images) = 'array' then jsonb_array_length(p_images) else 0 end;
  v_videos constant integer :=
    case when jsonb_typeof(p_videos) = 'array' then jsonb_array_length(p_videos) else 0 end;
  v_item jsonb;
  v_refusal text;
begin
  if v_images = 0 then
    v_refusal := 'at least one image required';
  elsif v_images > 9 then
    v_refusal := 'at most 9 images allowed';
  elsif cardinality(p_tags) > 6 then
    v_refusal := 'at most 6 tags allowed';
  elsif v_videos > 3 then
    v_refusal := 'at most 3 videos allowed';
  elsif not private.is_scale(p_scale) then
    v_refusal := 'unknown scale';
  end if;
  if v_refusal is not null then
    raise exception '%', v_refusal using errcode = '22023';
  end if;

  for v_item in select * from jsonb_array_elements(p_images) loop
    if not private.is_own_path(v_item ->> 'path') then
      raise exception 'image path must be under your own folder' using errcode = '22023';
    elsif not (private.is_size(v_item -> 'width') and private.is_size(v_item -> 'height'))
      and not exists (
        select from public.post_images
        where post_id = p_edited_post and storage_path = v_item ->> 'path'
          and to_jsonb(width) is not distinct from nullif(v_item -> 'width', 'null')
          and to_jsonb(height) is not distinct from nullif(v_item -> 'height', 'null')
      )
    then
      raise exception 'image width/height must be positive whole numbers' using errcode = '22023';
    elsif not private.is_crop(nullif(v_item -> 'crop', 'null')) then
      raise exception 'invalid crop' using errcode = '22023';
    end if;
  end loop;

  if v_videos > 0 and (
    select count(distinct (v ->> 'provider', v ->> 'video_id')) filter (
      where (v ->> 'provider' = 'youtube' and v ->> 'video_id' ~ '^[A-Za-z0-9_-]{11}$')
        or (v ->> 'provider' = 'instagram' and v ->> 'video_id' ~ '^[A-Za-z0-9_-]{1,64}$')
    )
    from jsonb_array_elements(p_videos) as v
  ) < v_videos then
    raise exception 'invalid video' using errcode = '22023';
  end if;
end
$$;

-- True for a whole number of pixels above 0.
create function private.is_size(p_value jsonb) returns boolean
language sql immutable set search_path = '' as $$
  select coalesce(jsonb_typeof(p_value) = 'number' and p_value::text ~ '^[1-9][0-9]{0,8}$', false)
$$;

-- Writes the images, videos and tags of a post.
create function private.add_post_media(
  p_post uuid, p_images jsonb, p_tags uuid[], p_videos jsonb
) returns void
language sql security definer set search_path = '' as $$
  insert into public.post_images (post_id, storage_path, width, height, crop, sort_order)
  select p_post, image ->> 'path', (image ->> 'width')::integer, (image ->> 'height')::integer,
    nullif(image -> 'crop', 'null'), place - 1
  from jsonb_array_elements(p_images) with ordinality as images (image, place)
  order by place;

  insert into public.post_videos (post_id, provider, video_id, external_url, is_short, sort_order)
  select p_post, video ->> 'provider', video ->> 'video_id', video ->> 'external_url',
    coalesce(video -> 'is_short' = 'true', false), place - 1
  from jsonb_array_elements(case when jsonb_typeof(p_videos) = 'array' then p_videos else '[]' end)
    with ordinality as videos (video, place)
  order by place;

  insert into public.post_catalog_tags (post_id, catalog_item_id, sort_order)
  select p_post, item, place - 1
  from unnest(p_tags) with ordinality as tags (item, place);
$$;

-- Publishes a post with its images, videos and tags. Idempotent: a repeated call returns the same
-- post.
create function public.create_post_with_media(
  p_caption text, p_post_type text, p_categories text[], p_is_nsfw boolean, p_profile_only boolean,
  p_images jsonb, p_tag_ids uuid[], p_videos jsonb, p_scale text
) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v_tags constant uuid[] := private.without_repeats(p_tag_ids);
  v_post uuid := private.published_with(
    'public.post_images', 'post_id', array(select jsonb_path_query(p_images, '$[*].path') #>> '{}')
  );
begin
  if v_post is not null then
    return v_post;
  end if;
  perform private.assert_can_write('post');
  perform private.assert_post_content(p_images, v_tags, p_videos, p_scale);
  insert into public.posts (
    author_id, caption, post_type, categories, is_nsfw, profile_only, scale
  ) values (
    auth.uid(), private.trimmed(p_caption), coalesce(p_post_type, 'photo'),
    coalesce(private.without_repeats(p_categories), '{}'), coalesce(p_is_nsfw, false),
    coalesce(p_profile_only, false), p_scale
  ) returning id into v_post;
  perform private.add_post_media(v_post, p_images, v_tags, p_videos);
  return v_post;
end
$$;

-- Publishes a post made from an item of the caller's collection.
create function public.create_collection_post_with_media(
  p_caption text, p_post_type text, p_categories text[], p_is_nsfw boolean, p_profile_only boolean,
  p_images jsonb, p_tag_ids uuid[], p_videos jsonb, p_scale text, p_collection_item_id uuid
) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v_post uuid;
begin
  perform private.assert_member();
  perform from public.collection_items
  where id = p_collection_item_id and user_id = auth.uid() for key share;
  if not found then
    raise exception 'collection-source-missing' using errcode = '42501';
  end if;
  v_post := public.create_post_with_media(
    p_caption, p_post_type, p_categories, p_is_nsfw, p_profile_only, p_images, p_tag_ids, p_videos,
    p_scale
  );
  insert into private.collection_item_posts (post_id, collection_item_id)
  values (v_post, p_collection_item_id) on conflict do nothing;
  return v_post;
end
$$;

-- Replaces the content of the caller's post. `p_contest_ack` lists the contests for which the
-- caller has agreed that the edit withdraws the entry or ends its display.
create function public.update_post_with_media_v2(
  p_contest_ack uuid[], p_post_id uuid, p_caption text, p_categories text[], p_is_nsfw boolean,
  p_profile_only boolean, p_images jsonb, p_tag_ids uuid[], p_videos jsonb, p_scale text
) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_tags constant uuid[] := private.without_repeats(p_tag_ids);
  v_caption constant text := private.trimmed(p_caption);
  v_old public.posts;
  v_old_item jsonb;
  v_images_changed boolean;
  v_videos_changed boolean;
begin
  perform private.assert_can_write('edit');
  select * into v_old from public.posts
  where id = p_post_id and author_id = auth.uid() for update;
  if not found then
    raise exception 'not your post or not found' using errcode = '42501';
  end if;
  perform private.assert_post_content(p_images, v_tags, p_videos, p_scale, p_post_id);

  if v_old.status = 'removed' and exists (
    select from jsonb_array_elements(p_images) as image
    where image ->> 'path' not in (
      select storage_path from public.post_images where post_id = p_post_id
    )
  ) then
    raise exception '這則貼文已被下架，不能再新增或更換圖片';
  end if;

  -- Another device may have removed a picture from the post and deleted its file since the form was
  -- opened.
  if exists (
    select from jsonb_array_elements(p_images) as image
    where not exists (
      select from public.post_images
      where post_id = p_post_id and storage_path = image ->> 'path'
    ) and not exists (
      select from storage.objects where bucket_id = 'post-images' and name = image ->> 'path'
    )
  ) then
    raise exception 'image path must be under your own folder: picture gone' using errcode = '22023';
  end if;

  -- Compares the old version with the new one.
  select item into v_old_item from private.feed_items(array[p_post_id]);
  v_images_changed := (
    select jsonb_agg(jsonb_build_array(image -> 'storage_path', image -> 'crop') order by place)
    from jsonb_array_elements(v_old_item -> 'post_images') with ordinality as o (image, place)
  ) is distinct from (
    select jsonb_agg(
      jsonb_build_array(image -> 'path', coalesce(image -> 'crop', 'null')) order by place
    )
    from jsonb_array_elements(p_images) with ordinality as n (image, place)
  );
  v_videos_changed := (
    select jsonb_agg(jsonb_build_array(video -> 'provider', video -> 'video_id') order by place)
    from jsonb_array_elements(v_old_item -> 'post_videos') with ordinality as o (video, place)
  ) is distinct from (
    select jsonb_agg(jsonb_build_array(video -> 'provider', video -> 'video_id') order by place)
    from jsonb_array_elements(
      case when jsonb_typeof(p_videos) = 'array' then p_videos else '[]' end
    ) with ordinality as n (video, place)
  );
  perform private.contest_apply_edit(
    p_post_id,
    (p_is_nsfw and not v_old.is_nsfw) or (p_profile_only and not v_old.profile_only),
    v_images_changed, v_videos_changed, v_caption is distinct from v_old.caption,
    coalesce(p_contest_ack, '{}')
  );

  insert into private.post_revisions (post_id, content) values (p_post_id, v_old_item);
  delete from public.post_images where post_id = p_post_id;
  delete from public.post_videos where post_id = p_post_id;
  delete from public.post_catalog_tags where post_id = p_post_id;
  perform private.add_post_media(p_post_id, p_images, v_tags, p_videos);
  update public.posts set
    caption = v_caption,
    categories = coalesce(private.without_repeats(p_categories), '{}'),
    is_nsfw = coalesce(p_is_nsfw, false),
    profile_only = coalesce(p_profile_only, false),
    scale = p_scale,
    updated_at = now(),
    edited_at = now()
  where id = p_post_id;
  if v_old.status = 'active' and p_profile_only is not true then
    perform private.notify_mentions(p_post_id, auth.uid(), v_caption, v_old.caption);
  end if;
end
$$;

-- Like update_post_with_media_v2(), for callers that don't know about contests.
create function public.update_post_with_media(
  p_post_id uuid, p_caption text, p_categories text[], p_is_nsfw boolean, p_profile_only boolean,
  p_images jsonb, p_tag_ids uuid[], p_videos jsonb, p_scale text
) returns void
language sql security definer set search_path = '' as $$
  select public.update_post_with_media_v2(
    '{}', p_post_id, p_caption, p_categories, p_is_nsfw, p_profile_only, p_images, p_tag_ids,
    p_videos, p_scale
  )
$$;

-- Marks the caller's post as for sale or not for sale, and records what changed.
create function public.set_post_sale(
  p_post uuid, p_for_sale boolean, p_price integer, p_negotiable boolean
) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_old jsonb;
  v_new jsonb;
  v_changes jsonb;
begin
  perform private.assert_can_write('edit');
  select jsonb_build_object(
    'for_sale', for_sale, 'sale_price', sale_price, 'sale_negotiable', sale_negotiable
  ) into v_old
  from public.posts where id = p_post and author_id = auth.uid() for update;
  if not found then
    raise exception 'permission denied: not your post' using errcode = '42501';
  elsif p_for_sale and p_price <= 0 then
    raise exception '售價需大於 0';
  end if;
  update public.posts set
    for_sale = coalesce(p_for_sale, false),
    sale_price = case when p_for_sale then p_price end,
    sale_negotiable = coalesce(p_for_sale and p_negotiable, false)
  where id = p_post
  returning jsonb_build_object(
    'for_sale', for_sale, 'sale_price', sale_price, 'sale_negotiable', sale_negotiable
  ) into v_new;
  select jsonb_object_agg(key, jsonb_build_object('before', v_old -> key, 'after', value))
  into v_changes
  from jsonb_each(v_new) where value <> v_old -> key;
  if v_changes is not null then
    insert into public.post_sale_revisions (post_id, editor_id, changes)
    values (p_post, auth.uid(), v_changes);
  end if;
end
$$;

-- Pins exactly these posts, in this order. Posts of other members are skipped.
create function public.reorder_posts(p_ids uuid[]) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform private.assert_can_write('pin');
  with listed as (
    select p.id, row_number() over (order by place) - 1 as place
    from unnest(private.without_repeats(p_ids)) with ordinality as wanted (id, place)
    join public.posts p on p.id = wanted.id and p.author_id = auth.uid()
  )
  update public.posts p
  set sort_index = (select place from listed where listed.id = p.id)
  where p.author_id = auth.uid() and (p.sort_index is not null or p.id in (select id from listed));
end
$$;

-- Changes the text of the caller's comment, unless there is a block between the caller and the
-- post's author. Comments with a picture can't be edited.
create function public.edit_comment(p_comment_id uuid, p_body text) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_body constant text := private.trimmed(p_body);
  v_old public.comments;
begin
  perform private.assert_can_write('comment');
  select * into v_old from public.comments
  where id = p_comment_id and author_id = auth.uid() and status = 'active'
    and body is not null and image_path is null
  for update;
  if not found then
    raise exception 'permission denied: not a comment that you may edit' using errcode = '42501';
  elsif coalesce(char_length(v_body), 0) not between 1 and 1000 then
    raise exception 'a comment has 1 to 1000 characters' using errcode = '22023';
  end if;
  perform private.assert_can_comment(v_old.post_id, null);
  update public.comments set body = v_body, edited_at = now() where id = p_comment_id;
  perform private.notify_mentions(v_old.post_id, auth.uid(), v_body, v_old.body);
end
$$;

grant execute on function
  public.create_post_with_media(
    text, text, text[], boolean, boolean, jsonb, uuid[], jsonb, text
  ),
  public.create_collection_post_with_media(
    text, text, text[], boolean, boolean, jsonb, uuid[], jsonb, text, uuid
  ),
  public.update_post_with_media_v2(
    uuid[], uuid, text, text[], boolean, boolean, jsonb, uuid[], jsonb, text
  ),
  public.update_post_with_media(
    uuid, text, text[], boolean, boolean, jsonb, uuid[], jsonb, text
  ),
  public.set_post_sale(uuid, boolean, integer, boolean),
  public.reorder_posts(uuid[]),
  public.edit_comment(uuid, text)
to authenticated;
