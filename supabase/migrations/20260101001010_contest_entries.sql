-- Entering contests, voting, and the restrictions on posts that are entered.

create table private.contest_cases (
  id uuid primary key default gen_random_uuid(),
  contest_id uuid not null references private.contests (id) on delete cascade,
  user_id uuid not null references public.profiles (id) on delete cascade,
  entry_id uuid references private.contest_entries (id) on delete set null,
  case_code text not null unique default 'C-' || private.random_code(),
  role text not null check (role in ('entrant', 'voter')),
  impact text not null check (impact in ('votes_struck', 'entry_disqualified', 'honor_correction')),
  category text not null check (category in (
    'off_theme', 'community_rules', 'duplicate_award', 'plagiarism', 'cheating', 'other'
  )),
  case_status text not null default 'open'
    check (case_status in ('open', 'decided', 'finalized', 'moot')),
  decision text check (decision in ('upheld', 'overturned', 'no_action')),
  reason text,
  struck_votes integer,
  opened_at timestamptz not null default now(),
  clock_started_at timestamptz,
  appeal_deadline_at timestamptz,
  delivery_state text not null default 'sent' check (delivery_state in ('sent', 'opened')),
  appeal_email text
);
create index on private.contest_cases (contest_id);
create index on private.contest_cases (user_id);
create index on private.contest_cases (entry_id);

create table private.contest_appeals (
  id uuid primary key default gen_random_uuid(),
  case_id uuid not null references private.contest_cases (id) on delete cascade,
  kind text not null default 'appeal',
  state text not null default 'open' check (state in ('open', 'decided', 'rejected')),
  channel text not null check (channel in ('dm', 'email')),
  received_at timestamptz not null default now(),
  decision_due_at timestamptz,
  outcome text check (outcome in ('granted', 'denied'))
);
create index on private.contest_appeals (case_id);

create table private.contest_votes (
  id uuid primary key default gen_random_uuid(),
  contest_id uuid not null references private.contests (id) on delete cascade,
  entry_id uuid not null references private.contest_entries (id) on delete cascade,
  -- Votes are kept when the voter's account is deleted.
  voter_id uuid references public.profiles (id) on delete set null,
  -- The case that struck this vote, if any. A struck vote does not count, but its voter can't use
  -- it again. It is deleted with the case, and so with the voter's account: with null here, it
  -- would count again.
  struck_by uuid references private.contest_cases (id) on delete cascade,
  created_at timestamptz not null default clock_timestamp(),
  unique (entry_id, voter_id)
);
create index on private.contest_votes (contest_id, voter_id);
create index on private.contest_votes (voter_id);
create index on private.contest_votes (struck_by);

-- Shared rules ----------------------------------------------------------------------------------

-- Makes a member's changes in a contest run one after another, so that two devices together can't
-- exceed the number of votes or entries.
create function private.lock_contest_member(p_contest uuid) returns void
language sql set search_path = '' as $$
  select private.take_turns(p_contest::text || auth.uid()::text)
$$;

-- Whether a member is excluded from contests.
create function private.is_contest_excluded(p_user uuid) returns boolean
language sql stable set search_path = '' as $$
  select exists (select from private.contest_exclusions where user_id = p_user)
$$;

-- Takes an entry out of its contest. Its voters get their votes back.
create function private.withdraw_contest_entry(p_entry uuid) returns void
language sql set search_path = '' as $$
  update private.contest_entries set state = 'withdrawn' where id = p_entry;
  delete from private.contest_votes where entry_id = p_entry
$$;

-- Entering --------------------------------------------------------------------------------------

-- Locks a post that the caller wants to enter. Raises an error if it may not compete.
create function private.assert_post_may_enter(p_contest uuid, p_post uuid) returns void
language plpgsql set search_path = '' as $$
declare
  v_post public.posts;
begin
  select * into v_post from public.posts where id = p_post and author_id = auth.uid() for update;
  if not found then
    raise exception '只能用自己的貼文報名';
  elsif v_post.status <> 'active' then
    raise exception '這則貼文目前不是公開狀態，不能參賽';
  elsif v_post.is_nsfw then
    raise exception '標記為敏感內容的貼文不能參賽';
  elsif v_post.profile_only then
    raise exception '設為只在個人頁顯示的貼文須先關閉此設定才能報名';
  elsif not exists (select from public.post_images where post_id = p_post) then
    raise exception '至少要有一張圖片的貼文才能參賽';
  elsif exists (select from private.contest_entries where post_id = p_post and awarded) then
    raise exception '這件作品曾在活動中得獎，不能再次參賽';
  elsif exists (
    select from private.contest_entries e
    join private.contests c on c.id = e.contest_id
    where e.post_id = p_post and e.contest_id <> p_contest
      and e.state in ('active', 'disqualified') and private.contest_is_running(c)
  ) then
    raise exception '這件作品正在其他活動參賽中';
  end if;
end
$$;

-- The caller's active entry in a contest that still takes entries.
create function private.my_entry_in_submission(p_contest uuid) returns private.contest_entries
language plpgsql set search_path = '' as $$
declare
  v_entry private.contest_entries;
begin
  if private.contest_phase(private.contest_by_id(p_contest)) <> 'submission' then
    raise exception '目前不在這場活動的徵件期間';
  end if;
  perform private.lock_contest_member(p_contest);
  select * into v_entry from private.contest_entries
  where contest_id = p_contest and user_id = auth.uid() and state in ('active', 'disqualified');
  if v_entry.state = 'disqualified' or private.is_contest_excluded(auth.uid()) then
    raise exception '你的帳號目前不能參加活動';
  end if;
  return v_entry;
end
$$;

-- Enters a post of the caller.
create function public.contest_enter(p_contest uuid, p_post uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_entry private.contest_entries;
begin
  perform private.assert_can_write('contest_entry');
  v_entry := private.my_entry_in_submission(p_contest);
  if v_entry.id is not null then
    raise exception '你在這場活動已有參賽作品';
  end if;
  perform private.assert_post_may_enter(p_contest, p_post);
  insert into private.contest_entries (contest_id, post_id, user_id, is_showcase)
  values (p_contest, p_post, auth.uid(), private.is_contest_staff(auth.uid()));
end
$$;
grant execute on function public.contest_enter(uuid, uuid) to authenticated;

-- Puts another post into the caller's entry.
create function public.contest_replace_entry(p_contest uuid, p_new_post uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_entry private.contest_entries;
begin
  perform private.assert_can_write('contest_entry');
  v_entry := private.my_entry_in_submission(p_contest);
  if v_entry.id is null then
    raise exception '你在這場活動還沒有參賽作品';
  elsif v_entry.post_id = p_new_post then
    raise exception '這件作品已是你的參賽作品';
  end if;
  perform private.assert_post_may_enter(p_contest, p_new_post);
  update private.contest_entries set post_id = p_new_post, entered_at = clock_timestamp()
  where id = v_entry.id;
end
$$;
grant execute on function public.contest_replace_entry(uuid, uuid) to authenticated;

-- Takes the caller's entry out of a contest that has no results yet.
create function public.contest_withdraw_entry(p_entry uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_contest private.contests;
begin
  perform private.assert_can_write('contest_entry');
  select c.* into v_contest
  from private.contests c join private.contest_entries e on e.contest_id = c.id
  where e.id = p_entry and e.user_id = auth.uid() and e.state = 'active'
  for update of e;
  if not found then
    raise exception '找不到這筆參賽紀錄';
  elsif not private.contest_is_running(v_contest) then
    raise exception '活動結果已公布或已中止，不能撤賽';
  end if;
  perform private.withdraw_contest_entry(p_entry);
end
$$;
grant execute on function public.contest_withdraw_entry(uuid) to authenticated;

-- The contests in which the caller has an entry or a vote, the newest first.
create function public.contest_my_participation() returns jsonb
language plpgsql stable security definer set search_path = '' as $$
begin
  perform private.assert_member();
  return jsonb_build_object('items', (
    select coalesce(jsonb_agg(
      jsonb_build_object(
        'contest', private.contest_record(c),
        'entered', mine.id is not null,
        'entry', case
          when mine.id is not null then jsonb_build_object('is_showcase', mine.is_showcase)
        end,
        'votes', (
          select count(*) from private.contest_votes
          where contest_id = c.id and voter_id = auth.uid() and struck_by is null
        ),
        'history_cleared', c.votes_cleared_at is not null
      )
      order by c.created_at desc, c.id desc
    ), '[]')
    from private.contests c
    left join private.contest_entries mine
      on mine.contest_id = c.id and mine.user_id = auth.uid() and mine.state = 'active'
    where c.id in (
      select contest_id from private.contest_entries
      where user_id = auth.uid() and state = 'active'
      union
      select contest_id from private.contest_votes where voter_id = auth.uid()
    )
  ));
end
$$;
grant execute on function public.contest_my_participation() to authenticated;

-- Voting ----------------------------------------------------------------------------------------

-- How many votes of the caller are left in a contest. Struck votes count as used.
create function private.remaining_votes(p_contest private.contests) returns bigint
language sql stable set search_path = '' as $$
  select greatest(p_contest.max_votes_per_user - count(*), 0)
  from private.contest_votes where contest_id = p_contest.id and voter_id = auth.uid()
$$;

-- The caller's votes in a contest.
create function public.contest_my_votes(p_contest uuid) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare
  v_contest private.contests;
begin
  perform private.assert_member();
  v_contest := private.contest_by_id(p_contest);
  return jsonb_build_object(
    'contest_id', p_contest,
    'phase', private.contest_phase(v_contest),
    'max_votes', v_contest.max_votes_per_user,
    'remaining', private.remaining_votes(v_contest),
    'can_vote', private.contest_phase(v_contest) = 'voting'
      and not private.is_contest_excluded(auth.uid())
      and exists (select from public.profiles where id = auth.uid() and not is_banned),
    'history_cleared', v_contest.votes_cleared_at is not null,
    'votes', (
      select coalesce(jsonb_agg(
        jsonb_build_object('vote_id', v.id, 'unavailable', shown.id is null)
          || coalesce(private.contest_card(shown.id), '{}')
        order by v.created_at, v.id
      ), '[]')
      from private.contest_votes v
      left join private.showable_entries shown on shown.id = v.entry_id
      where v.contest_id = p_contest and v.voter_id = auth.uid() and v.struck_by is null
    )
  );
end
$$;
grant execute on function public.contest_my_votes(uuid) to authenticated;

-- Refuses the caller's vote for an entry if voting for it is not allowed.
create function private.assert_may_vote_for(p_contest private.contests, p_entry uuid) returns void
language plpgsql set search_path = '' as $$
declare
  v_entry private.contest_entries;
begin
  if private.contest_phase(p_contest) <> 'voting' then
    raise exception '目前不是這場活動的投票期間';
  elsif private.is_contest_excluded(auth.uid()) then
    raise exception '你的帳號目前不能參加活動';
  end if;
  -- The lock keeps the entry unchanged until the vote is stored. Otherwise, a withdrawal at the
  -- same moment would not delete this vote.
  select * into v_entry from private.contest_entries
  where id = p_entry and contest_id = p_contest.id
  for share;
  if not found then
    raise exception '找不到這件參賽作品';
  elsif v_entry.user_id = auth.uid() then
    raise exception '不能投票給自己的作品';
  elsif v_entry.is_showcase then
    raise exception '官方展示作品不開放投票' using hint = 'CONTEST_ENTRY_SHOWCASE';
  elsif not exists (select from private.showable_entries where id = p_entry) then
    raise exception '這件作品目前無法投票';
  elsif exists (
    select from private.contest_votes where entry_id = p_entry and voter_id = auth.uid()
  ) then
    raise exception '你已經投給這件作品了';
  end if;
end
$$;

-- Gives an entry one of the caller's votes.
create function public.contest_cast_vote(p_contest uuid, p_entry uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_contest private.contests;
begin
  perform private.assert_can_write('vote');
  perform private.lock_contest_member(p_contest);
  v_contest := private.contest_by_id(p_contest);
  perform private.assert_may_vote_for(v_contest, p_entry);
  if private.remaining_votes(v_contest) = 0 then
    raise exception '你在這場活動的票已用完';
  end if;
  insert into private.contest_votes (contest_id, entry_id, voter_id)
  values (p_contest, p_entry, auth.uid());
end
$$;
grant execute on function public.contest_cast_vote(uuid, uuid) to authenticated;

-- Locks a vote that the caller may still change, and returns its contest.
create function private.contest_of_my_vote(p_vote uuid) returns private.contests
language plpgsql set search_path = '' as $$
declare
  v_contest private.contests;
begin
  select c.* into v_contest
  from private.contests c join private.contest_votes v on v.contest_id = c.id
  where v.id = p_vote and v.voter_id = auth.uid() and v.struck_by is null
  for update of v;
  if not found then
    raise exception '找不到這張票';
  elsif private.contest_phase(v_contest) <> 'voting' then
    raise exception '目前不是這場活動的投票期間';
  end if;
  return v_contest;
end
$$;

-- Takes back a vote of the caller, also from an entry that is no longer shown.
create function public.contest_withdraw_vote(p_vote uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform private.assert_can_write('vote');
  perform private.contest_of_my_vote(p_vote);
  delete from private.contest_votes where id = p_vote;
end
$$;
grant execute on function public.contest_withdraw_vote(uuid) to authenticated;

-- Moves a vote of the caller to another entry in one step.
create function public.contest_change_vote(p_vote uuid, p_new_entry uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  perform private.assert_can_write('vote');
  perform private.assert_may_vote_for(private.contest_of_my_vote(p_vote), p_new_entry);
  update private.contest_votes set entry_id = p_new_entry where id = p_vote;
end
$$;
grant execute on function public.contest_change_vote(uuid, uuid) to authenticated;

-- Restrictions on entered posts -----------------------------------------------------------------

-- The contests in which a post has an active entry. If `locked`, the images, videos and caption
-- can't be edited; if `running`, hiding the post withdraws the entry; if `shown`, changing the
-- images ends the display of the entry.
create function private.contests_of_post(p_post uuid)
returns table (contest_id uuid, slug text, name jsonb, entry_id uuid, locked boolean, running boolean, shown boolean)
language sql stable set search_path = '' as $$
  select
    c.id, c.slug, private.contest_names(c.content), e.id,
    private.contest_is_locked(c),
    private.contest_is_running(c),
    c.phase = 'published' and e.display_stopped_at is null
  from private.contest_entries e
  join private.contests c on c.id = e.contest_id
  where e.post_id = p_post and e.state = 'active'
$$;

-- How contests restrict a post of the caller, for the edit screen.
create function public.contest_post_constraints(p_post uuid) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
begin
  perform private.assert_member();
  return (
    select jsonb_build_object(
      'post_id', p_post,
      'locked', count(*) filter (where locked) > 0,
      'lock_contests', coalesce(jsonb_agg(contest) filter (where locked), '[]'),
      'withdraw_ack', coalesce(jsonb_agg(contest) filter (where running), '[]'),
      'image_ack', coalesce(jsonb_agg(contest) filter (where shown), '[]')
    )
    from (
      select
        locked, running, shown,
        jsonb_build_object('contest_id', contest_id, 'slug', slug, 'name', name) as contest
      from private.contests_of_post(p_post)
      where exists (select from public.posts where id = p_post and author_id = auth.uid())
    ) imposed
  );
end
$$;
grant execute on function public.contest_post_constraints(uuid) to authenticated;

-- Applies the contests' rules to an edit of a post. The flags tell what the edit really changes;
-- `p_ack` lists the contests whose consequences the author has accepted.
create function private.contest_apply_edit(
  p_post uuid, p_turns_private boolean, p_images boolean, p_videos boolean, p_caption boolean,
  p_ack uuid[]
) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_ack constant uuid[] := coalesce(p_ack, '{}');
  v_contest record;
begin
  if p_turns_private then
    for v_contest in select * from private.contests_of_post(p_post) where running loop
      if v_contest.contest_id <> all (v_ack) then
        raise exception '這則貼文正在活動參賽中，變更前需要確認撤賽';
      end if;
      perform private.withdraw_contest_entry(v_contest.entry_id);
    end loop;
  end if;

  if exists (select from private.contests_of_post(p_post) where locked) then
    if p_images or p_videos then
      raise exception '參賽作品已截稿鎖定，結果公布前不能修改圖片或影片';
    elsif p_caption then
      raise exception '參賽作品已截稿鎖定，結果公布前不能修改文字';
    end if;
  end if;

  if p_images then
    for v_contest in select * from private.contests_of_post(p_post) where shown loop
      if v_contest.contest_id <> all (v_ack) then
        raise exception '修改這件已公布參賽作品的圖片會停止該場展示，需要先確認';
      end if;
      update private.contest_entries set display_stopped_at = now()
      where id = v_contest.entry_id;
    end loop;
  end if;
end
$$;

-- Whether a post competes at this moment.
create function private.post_competes(p_post uuid) returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (select from private.contests_of_post(p_post) where running)
$$;
grant execute on function private.post_competes(uuid) to authenticated;

-- Trigger: members cannot delete a post that competes.
create function private.keep_competing_post() returns trigger
language plpgsql set search_path = '' as $$
begin
  if current_user = 'authenticated' and private.post_competes(old.id) then
    raise exception '參賽中的貼文不能直接刪除，請改用隱藏或下架';
  end if;
  return old;
end
$$;
create trigger contest_keep_competing_post before delete on public.posts
  for each row execute function private.keep_competing_post();

-- Trigger: withdraws a post from its contests before it is deleted, with its author's account or by
-- an operator.
create function private.withdraw_deleted_post() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform private.withdraw_contest_entry(entry_id)
  from private.contests_of_post(old.id) where running;
  return old;
end
$$;
create trigger contest_withdraw_deleted_post before delete on public.posts
  for each row execute function private.withdraw_deleted_post();

-- Whether a file in `post-images` is a picture of a locked entry, or the thumbnail of one.
create function private.is_contest_file(p_path text) returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (
    select from public.post_images i, private.contests_of_post(i.post_id) c
    where i.storage_path in (p_path, regexp_replace(p_path, '_thumb\.jpg$', '.jpg')) and c.locked
  )
$$;
grant execute on function private.is_contest_file(text) to authenticated;

-- Deletions skip the pictures of locked entries without an error. An error would stop the whole
-- batch, and all pictures of a deleted account would stay online.
create policy contest_files_stay on storage.objects as restrictive for delete to authenticated
  using (bucket_id <> 'post-images' or not private.is_contest_file(name));

-- Moderation notices ----------------------------------------------------------------------------

-- Returns the notice of a case against the caller and marks it as opened. Banned members may call
-- it too.
create function public.contest_open_notice(p_notice uuid) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_case private.contest_cases;
begin
  perform private.assert_member();
  update private.contest_cases set delivery_state = 'opened'
  where id = p_notice and user_id = auth.uid()
  returning * into v_case;
  if not found then
    raise exception '找不到這則處分通知' using errcode = 'P0002';
  end if;
  return jsonb_build_object(
    'notice_id', v_case.id,
    'contest_id', v_case.contest_id,
    'contest_name', (
      select private.contest_names(content) from private.contests where id = v_case.contest_id
    ),
    'case_code', v_case.case_code,
    'role', v_case.role,
    'case_kind', v_case.impact,
    'case_status', v_case.case_status,
    'decision', v_case.decision,
    'category', v_case.category,
    'reason', v_case.reason,
    'impact', v_case.impact,
    'struck_votes', v_case.struck_votes,
    'opened_at', v_case.opened_at,
    'clock_started_at', v_case.clock_started_at,
    'appeal_deadline_at', v_case.appeal_deadline_at,
    'delivery_state', v_case.delivery_state,
    'appeal_channels', jsonb_build_object('email', v_case.appeal_email),
    'appeals', (
      select coalesce(jsonb_agg(to_jsonb(a) - 'case_id' order by received_at, id), '[]')
      from private.contest_appeals a where case_id = v_case.id
    )
  );
end
$$;
grant execute on function public.contest_open_notice(uuid) to authenticated;
