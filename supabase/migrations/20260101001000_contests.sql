-- Photo contests that members decide by vote: the tables, and what everyone may read. The app can't
-- access the tables, only call functions. Those for operators are in contest_operators.sql.

create table private.contests (
  id uuid primary key default gen_random_uuid(),
  slug text not null unique,
  phase text not null default 'draft' check (phase in (
    'draft', 'upcoming', 'submission', 'review', 'voting', 'post_vote_review', 'published', 'aborted'
  )),
  -- Language → {name, theme, description, reminder}
  content jsonb not null default '{}' check (jsonb_typeof(content) = 'object'),
  submission_start_at timestamptz,
  submission_end_at timestamptz,
  voting_planned_start_at timestamptz,
  voting_start_at timestamptz,
  voting_end_at timestamptz,
  voting_duration_seconds integer check (voting_duration_seconds > 0),
  expected_publish_at timestamptz,
  published_at timestamptz,
  aborted_at timestamptz,
  abort_reason jsonb,
  max_votes_per_user integer not null default 3 check (max_votes_per_user > 0),
  award_top_n integer not null default 0 check (award_top_n >= 0),
  -- [{rank_from, rank_to, badge_code, title_code}]
  award_tiers jsonb not null default '[]' check (jsonb_typeof(award_tiers) = 'array'),
  cover_path text,
  cover_width integer,
  cover_height integer,
  votes_cleared_at timestamptz,
  created_at timestamptz not null default now()
);
create index on private.contests (created_at desc, id desc);
create index on private.contests ((coalesce(published_at, aborted_at)) desc, id desc)
  where phase in ('published', 'aborted');

create table private.contest_entries (
  id uuid primary key default gen_random_uuid(),
  contest_id uuid not null references private.contests (id) on delete cascade,
  post_id uuid references public.posts (id) on delete set null,
  user_id uuid references public.profiles (id) on delete set null,
  state text not null default 'active' check (state in ('active', 'withdrawn', 'disqualified')),
  dq_category text check (dq_category in (
    'off_theme', 'community_rules', 'duplicate_award', 'plagiarism', 'cheating', 'other'
  )),
  -- An administrator's entry: no votes, no rank, no award, not counted.
  is_showcase boolean not null default false,
  restored_during_voting boolean not null default false,
  -- The time when the author changed the images after the results were published. From then on, the
  -- entry is not shown.
  display_stopped_at timestamptz,
  entered_at timestamptz not null default clock_timestamp(),
  -- Set when the results are published.
  final_votes integer,
  final_rank integer,
  awarded boolean not null default false,
  badge_code text references public.badge_definitions (code),
  title_code text references public.title_definitions (code),
  check ((state = 'disqualified') = (dq_category is not null))
);
-- One entry per member. A disqualified entry counts too, because it can be restored.
create unique index contest_entries_one_each_idx on private.contest_entries (contest_id, user_id)
  where state in ('active', 'disqualified');
create index on private.contest_entries (contest_id, state);
create index on private.contest_entries (post_id);
create index on private.contest_entries (user_id);

-- One row for each published version; the newest is shown.
create table private.contest_results (
  contest_id uuid not null references private.contests (id) on delete cascade,
  version integer not null,
  kind text not null check (kind in ('published', 'correction')),
  entry_count integer not null,
  award_count integer not null,
  disqualified jsonb not null default '[]',
  rows jsonb not null default '[]',
  created_at timestamptz not null default now(),
  primary key (contest_id, version)
);

create table private.contest_announcements (
  id uuid primary key default gen_random_uuid(),
  contest_id uuid not null references private.contests (id) on delete cascade,
  kind text not null check (kind in ('reschedule', 'delay', 'abort', 'notice')),
  body jsonb not null,
  created_at timestamptz not null default now()
);
create index on private.contest_announcements (contest_id, created_at desc);

-- Members who may neither enter nor vote.
create table private.contest_exclusions (
  user_id uuid primary key references public.profiles (id) on delete cascade,
  note text,
  created_at timestamptz not null default now()
);

-- Administrators: they see drafts, and their entries are showcases.
create table private.contest_staff (
  user_id uuid primary key references public.profiles (id) on delete cascade,
  note text,
  created_at timestamptz not null default now()
);

-- Shared rules ----------------------------------------------------------------------------------

-- The current phase. It is computed from the deadlines, so that phases change exactly on time,
-- without a scheduled job.
create function private.contest_phase(c private.contests) returns text
language sql stable set search_path = '' as $$
  select case
    when c.phase in ('upcoming', 'submission') and c.submission_end_at <= now() then 'review'
    when c.phase = 'upcoming' and c.submission_start_at <= now() then 'submission'
    when c.phase = 'voting' and c.voting_end_at <= now() then 'post_vote_review'
    else c.phase
  end
$$;

-- Whether entries can still be withdrawn: from the start of submissions until the results are
-- published.
create function private.contest_is_running(c private.contests) returns boolean
language sql stable set search_path = '' as $$
  select private.contest_phase(c) in ('submission', 'review', 'voting', 'post_vote_review')
$$;

-- Whether posts are locked against edits because they are entered in this contest.
create function private.contest_is_locked(c private.contests) returns boolean
language sql stable set search_path = '' as $$
  select private.contest_phase(c) in ('review', 'voting', 'post_vote_review')
$$;

-- The id of the caller; null for guests and for members who have not completed two-factor
-- authentication.
create function private.contest_reader() returns uuid
language sql stable set search_path = '' as $$
  select case when private.aal_ok() then auth.uid() end
$$;

-- Whether a member is an administrator of contests.
create function private.is_contest_staff(p_user uuid) returns boolean
language sql stable set search_path = '' as $$
  select exists (select from private.contest_staff where user_id = p_user)
$$;

-- Returns a contest, or raises an error if the caller can't see it. Only staff can see drafts.
create function private.contest_by_id(p_contest uuid) returns private.contests
language plpgsql stable set search_path = '' as $$
declare
  v_contest private.contests;
begin
  select * into v_contest from private.contests where id = p_contest;
  if v_contest.id is null
    or (v_contest.phase = 'draft' and not private.is_contest_staff(private.contest_reader()))
  then
    raise exception '這場活動不存在' using errcode = 'P0002';
  end if;
  return v_contest;
end
$$;

-- The entries that may be shown to the caller.
create view private.showable_entries as
  select e.*
  from private.contest_entries e
  join public.posts p on p.id = e.post_id
  where e.state = 'active' and e.display_stopped_at is null
    and p.status = 'active' and not p.is_nsfw and not p.profile_only
    and p.author_id <> all ((select private.hidden_member_ids())::uuid[]);

-- A contest's name by language.
create function private.contest_names(p_content jsonb) returns jsonb
language sql immutable set search_path = '' as $$
  select jsonb_strip_nulls(jsonb_build_object(
    'zh-Hant', p_content #> '{zh-Hant,name}', 'en', p_content #> '{en,name}', 'ja', p_content #> '{ja,name}'
  ))
$$;

-- How many entries compete.
create function private.contest_entry_count(p_contest uuid) returns bigint
language sql stable set search_path = '' as $$
  select count(*) from private.contest_entries
  where contest_id = p_contest and state = 'active' and not is_showcase
$$;

-- A contest as the app reads it.
create function private.contest_record(c private.contests) returns jsonb
language sql stable set search_path = '' as $$
  select to_jsonb(c) - '{created_at, votes_cleared_at}'::text[] || jsonb_build_object(
    'phase', private.contest_phase(c), 'entry_count', private.contest_entry_count(c.id)
  )
$$;

-- An entry as the app shows it: the cover and the author of its post.
create function private.contest_card(p_entry uuid) returns jsonb
language sql stable set search_path = '' as $$
  select jsonb_build_object(
    'entry_id', e.id,
    'post_id', e.post_id,
    'is_showcase', e.is_showcase,
    'image_count', (select count(*) from public.post_images where post_id = e.post_id),
    'cover', (
      select jsonb_build_object(
        'path', storage_path, 'width', width, 'height', height, 'crop', crop
      )
      from public.post_images where post_id = e.post_id
      order by sort_order limit 1
    ),
    'author', (
      select jsonb_build_object(
        'id', id, 'username', username, 'display_name', display_name, 'avatar_url', avatar_url
      )
      from public.profiles where id = e.user_id
    )
  )
  from private.contest_entries e where e.id = p_entry
$$;

-- What everyone may read ------------------------------------------------------------------------

-- The upcoming and running contests, the newest first.
create function public.contest_list() returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('contests', coalesce(
    jsonb_agg(private.contest_record(c) order by c.created_at desc, c.id desc), '[]'
  ))
  from private.contests c where c.phase not in ('draft', 'published', 'aborted')
$$;
grant execute on function public.contest_list() to anon, authenticated;

-- One contest with its announcements and the caller's own entry.
create function public.contest_detail(p_contest uuid) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare
  v_contest constant private.contests := private.contest_by_id(p_contest);
  v_reader constant uuid := private.contest_reader();
begin
  return private.contest_record(v_contest) || jsonb_build_object(
    'announcements', (
      select coalesce(jsonb_agg(
        jsonb_build_object('id', id, 'kind', kind, 'body', body, 'created_at', created_at)
        order by created_at desc, id desc
      ), '[]')
      from private.contest_announcements where contest_id = p_contest
    ),
    'my_entry', (
      select jsonb_build_object(
        'id', id, 'post_id', post_id, 'state', state, 'entered_at', entered_at,
        'is_showcase', is_showcase
      )
      from private.contest_entries
      where contest_id = p_contest and user_id = v_reader and state = 'active'
    ),
    'showcase_entrant', private.is_contest_staff(v_reader)
  );
end
$$;
grant execute on function public.contest_detail(uuid) to anon, authenticated;

-- A page of a contest's entries, in a random order that depends only on the seed.
create function public.contest_list_entries(
  p_contest uuid,
  p_seed text default null,
  p_as_of timestamptz default null,
  p_after_key text default null,
  p_limit integer default 20
) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_seed constant text := coalesce(p_seed, gen_random_uuid()::text);
  v_as_of constant timestamptz := coalesce(p_as_of, clock_timestamp());
  v_limit constant integer := private.page_size(p_limit, 20, 60);
  v_items jsonb;
begin
  perform private.contest_by_id(p_contest);
  select jsonb_agg(
    private.contest_card(id) || jsonb_build_object(
      'sort_key', sort_key, 'is_mine', coalesce(user_id = private.contest_reader(), false)
    )
    order by sort_key
  )
  into v_items
  from (
    select id, user_id, md5(v_seed || id::text) as sort_key
    from private.showable_entries
    where contest_id = p_contest and entered_at <= v_as_of
      and (p_after_key is null or md5(v_seed || id::text) > p_after_key)
    order by sort_key
    -- One extra entry tells whether there is another page.
    limit v_limit + 1
  ) page;
  return jsonb_build_object(
    'contest_id', p_contest,
    'seed', v_seed,
    'as_of', v_as_of,
    'items', coalesce(v_items - v_limit, '[]'),
    'next_key', case
      when jsonb_array_length(v_items) > v_limit then v_items -> (v_limit - 1) ->> 'sort_key'
    end
  );
end
$$;
grant execute on function public.contest_list_entries(uuid, text, timestamptz, text, integer)
  to anon, authenticated;

-- The published results of a contest.
create function public.contest_public_results(p_contest uuid) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare
  v_contest constant private.contests := private.contest_by_id(p_contest);
  v_result private.contest_results;
begin
  if v_contest.phase <> 'published' then
    raise exception '這場活動的結果尚未公布';
  end if;
  select * into v_result from private.contest_results
  where contest_id = p_contest order by version desc limit 1;

  return private.contest_record(v_contest) || jsonb_build_object('result', jsonb_build_object(
    'version', v_result.version,
    'updated_at', v_result.created_at,
    'corrected', v_result.version > 1,
    'entry_count', v_result.entry_count,
    'award_count', v_result.award_count,
    'disqualified', v_result.disqualified,
    'versions', (
      select jsonb_agg(
        jsonb_build_object('version', version, 'kind', kind, 'created_at', created_at)
        order by version
      )
      from private.contest_results where contest_id = p_contest
    ),
    'rows', (
      select coalesce(jsonb_agg(
        jsonb_build_object(
          'rank', e.final_rank,
          'votes', coalesce(e.final_votes, 0),
          'awarded', e.awarded,
          'restored_during_voting', e.restored_during_voting,
          'badge', (
            select jsonb_build_object(
              'code', code, 'name', name, 'name_i18n', name_i18n, 'icon', icon
            )
            from public.badge_definitions where code = e.badge_code
          ),
          'title', (
            select jsonb_build_object('code', code, 'name', name, 'name_i18n', name_i18n)
            from public.title_definitions where code = e.title_code
          ),
          'available', shown.id is not null
        ) || case
          when shown.id is not null then private.contest_card(e.id)
          else jsonb_build_object(
            'unavailable_reason',
            case when coalesce(p.status, 'removed') <> 'active' then 'removed' else 'unavailable' end
          )
        end
        order by e.final_rank nulls last, e.entered_at, e.id
      ), '[]')
      from private.contest_entries e
      left join private.showable_entries shown on shown.id = e.id
      left join public.posts p on p.id = e.post_id
      where e.contest_id = p_contest and e.state = 'active' and not e.is_showcase
    )
  ));
end
$$;
grant execute on function public.contest_public_results(uuid) to anon, authenticated;

-- A page of past contests, the latest end first.
create function public.contest_history(
  p_limit integer default 20, p_before_at timestamptz default null, p_before_id uuid default null
) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare
  v_limit constant integer := private.page_size(p_limit, 20, 60);
  v_items jsonb;
begin
  select jsonb_agg(
    private.contest_record(c) || jsonb_build_object(
      'status', (c).phase,
      'ended_at', ended_at,
      'result', (
        select jsonb_build_object(
          'version', version, 'entry_count', entry_count, 'award_count', award_count,
          'corrected', version > 1
        )
        from private.contest_results where contest_id = (c).id order by version desc limit 1
      )
    )
    order by ended_at desc, (c).id desc
  )
  into v_items
  from (
    select c, coalesce(published_at, aborted_at) as ended_at
    from private.contests c
    where phase in ('published', 'aborted') and (
      p_before_at is null
      or (coalesce(published_at, aborted_at), id) < (p_before_at, p_before_id)
    )
    order by coalesce(published_at, aborted_at) desc, id desc
    limit v_limit + 1
  ) page;
  return jsonb_build_object(
    'items', coalesce(v_items - v_limit, '[]'),
    'next', case when jsonb_array_length(v_items) > v_limit then jsonb_build_object(
      'before_at', v_items -> (v_limit - 1) -> 'ended_at',
      'before_id', v_items -> (v_limit - 1) -> 'id'
    ) end
  );
end
$$;
grant execute on function public.contest_history(integer, timestamptz, uuid) to anon, authenticated;
