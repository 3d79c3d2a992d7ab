-- Contests in every phase, for development. They are only created when contest_seed() is called.

-- Creates one seeded contest. Its id ends in the given number.
create function private.contest_seed_make(
  p_number integer, p_slug text, p_phase text, p_content jsonb, p_schedule jsonb,
  p_max_votes integer default 3, p_award_top_n integer default 0, p_award_tiers jsonb default '[]'
) returns uuid
language plpgsql set search_path = '' as $$
declare
  v_made constant uuid := private.contest_create(
    p_slug, p_content, p_schedule, p_max_votes, p_award_top_n, p_award_tiers
  );
  v_id constant uuid := 'c0000000-0000-4000-8000-' || lpad(p_number::text, 12, '0');
begin
  update private.contests set
    id = v_id,
    phase = p_phase,
    voting_start_at = case p_phase when 'voting' then voting_planned_start_at end,
    created_at = now() - make_interval(hours => p_number)
  where id = v_made;
  return v_id;
end
$$;

-- Enters a post in a seeded contest, with anonymous votes: a post of the viewer if `p_mine`,
-- otherwise one of another member. For past contests, the post may compete elsewhere at the moment.
-- Returns null when no post is left.
create function private.contest_seed_enter(
  p_contest uuid, p_viewer uuid, p_mine boolean default false, p_votes integer default 0,
  p_past boolean default false
) returns uuid
language plpgsql set search_path = '' as $$
declare
  v_entry uuid;
begin
  insert into private.contest_entries (contest_id, post_id, user_id)
  select p_contest, p.id, p.author_id
  from public.posts p
  where (p.author_id = p_viewer) = p_mine
    and p.status = 'active' and not p.is_nsfw and not p.profile_only
    and p.author_id::text is distinct from private.setting('news_account_id')
    and p.author_id::text is distinct from private.setting('official_account_id')
    and exists (select from public.post_images where post_id = p.id)
    and not exists (
      select from private.contest_entries e where e.contest_id = p_contest and e.user_id = p.author_id
    )
    and (p_past or not private.post_competes(p.id))
  -- Prefers the author with the most unused posts, so that enough authors are left for later
  -- contests.
  order by
    (
      select count(*) from public.posts spare
      where spare.author_id = p.author_id and not private.post_competes(spare.id)
    ) desc,
    p.created_at desc, p.id
  limit 1
  returning id into v_entry;
  insert into private.contest_votes (contest_id, entry_id)
  select p_contest, v_entry from generate_series(1, p_votes) where v_entry is not null;
  return v_entry;
end
$$;

-- Deletes the seeded contests and creates them again, with times relative to now.
create function private.contest_seed(p_viewer uuid) returns void
language plpgsql set search_path = '' as $$
declare
  v_old constant uuid[] := array(
    select id from private.contests where id::text like 'c0000000-0000-4000-8000-%'
  );
  v_day constant interval := interval '1 day';
  v_tiers constant jsonb := '[
    {"rank_from": 1, "rank_to": 1, "badge_code": "contest_001_rank_1", "title_code": null},
    {"rank_from": 2, "rank_to": 2, "badge_code": "contest_001_rank_2", "title_code": null},
    {"rank_from": 3, "rank_to": 3, "badge_code": "contest_001_rank_3", "title_code": null}
  ]';
  v_contest uuid;
  v_other uuid;
  v_case uuid;
begin
  delete from public.notifications
  where (type = 'contest_update' and payload ->> 'contest_id' = any (v_old::text[]))
    or (type = 'contest_sanction' and payload ->> 'notice_id' in (
      select id::text from private.contest_cases where contest_id = any (v_old)
    ));
  delete from private.contests where id = any (v_old);

  perform private.contest_seed_make(1, 'seed-draft', 'draft', '{
    "zh-Hant": {"name": "微縮廚房", "theme": "一張桌子大小的料理現場"},
    "en": {"name": "Tiny Kitchens", "theme": "Cooking scenes the size of a tabletop"},
    "ja": {"name": "ミニチュアキッチン", "theme": "テーブルサイズの料理風景"}
  }', '{}');

  perform private.contest_seed_make(2, 'seed-upcoming', 'upcoming', '{
    "zh-Hant": {"name": "雨天散步", "theme": "讓模型在雨裡走一段路", "description": "真水、噴霧或後製都可以，重點是雨天的心情。", "reminder": "每人限一件作品，請使用自己拍攝的照片。"},
    "en": {"name": "Walks in the Rain", "theme": "Take a figure out into the rain", "description": "Real water, spray or editing: what counts is the mood.", "reminder": "One entry each, with photos you took yourself."},
    "ja": {"name": "雨の散歩", "theme": "フィギュアと雨の道を歩こう", "description": "本物の水でも霧吹きでも加工でも。雨の日の気分が大切です。", "reminder": "お一人一作品、ご自身で撮影した写真でご参加ください。"}
  }', jsonb_build_object(
    'submission_start_at', now() + 7 * v_day, 'submission_end_at', now() + 21 * v_day,
    'voting_planned_start_at', now() + 23 * v_day, 'voting_duration_seconds', 432000,
    'expected_publish_at', now() + 30 * v_day
  ), 3, 3, v_tiers);

  perform private.contest_seed_make(3, 'seed-undated', 'upcoming', '{
    "zh-Hant": {"name": "逆光時刻", "theme": "背著光站的英雄"},
    "en": {"name": "Against the Light", "theme": "Heroes with the sun behind them"},
    "ja": {"name": "逆光のとき", "theme": "光を背に立つヒーロー"}
  }', '{}');

  v_contest := private.contest_seed_make(4, 'seed-submission', 'submission', '{
    "zh-Hant": {"name": "窗邊小日子", "theme": "用一扇窗的光線說故事", "description": "自然光、室內景，拍下模型安靜的一天。", "reminder": "截稿前可以更換或撤回作品。"},
    "en": {"name": "Days by the Window", "theme": "Tell a story with the light of one window", "description": "Natural light, an indoor scene, a quiet day of your figures.", "reminder": "You can swap or withdraw your entry until the deadline."},
    "ja": {"name": "窓辺の日々", "theme": "ひとつの窓の光で物語を", "description": "自然光と室内で、フィギュアの静かな一日を。", "reminder": "締切までは作品の差し替えや取り下げができます。"}
  }', jsonb_build_object(
    'submission_start_at', now() - 4 * v_day, 'submission_end_at', now() + 10 * v_day,
    'voting_planned_start_at', now() + 12 * v_day, 'voting_duration_seconds', 432000,
    'expected_publish_at', now() + 19 * v_day
  ), 3, 3, v_tiers);
  perform private.contest_seed_enter(v_contest, p_viewer) from generate_series(1, 3);
  perform private.contest_announce(v_contest, 'notice', '{
    "zh-Hant": "提醒：背景可以是手工場景，也可以是真實的窗台。",
    "en": "A reminder: the background may be a diorama or a real windowsill.",
    "ja": "背景はジオラマでも本物の窓辺でもかまいません。"
  }');

  v_contest := private.contest_seed_make(5, 'seed-review', 'submission', '{
    "zh-Hant": {"name": "巨大與渺小", "theme": "玩一次比例的遊戲"},
    "en": {"name": "Giant and Tiny", "theme": "Play with scale"},
    "ja": {"name": "巨大と極小", "theme": "スケールで遊ぼう"}
  }', jsonb_build_object(
    'submission_start_at', now() - 15 * v_day, 'submission_end_at', now() - 1 * v_day,
    'voting_planned_start_at', now() + 1 * v_day, 'voting_duration_seconds', 432000
  ));
  perform private.contest_seed_enter(v_contest, p_viewer, true);
  perform private.contest_seed_enter(v_contest, p_viewer) from generate_series(1, 2);
  perform private.contest_announce(v_contest, 'reschedule', '{
    "zh-Hant": "投票延後一天開始，讓審查更仔細。",
    "en": "Voting opens a day later, to leave time for the review.",
    "ja": "審査のため、投票開始を一日延期します。"
  }', jsonb_build_object('voting_planned_start_at', now() + 2 * v_day));

  v_contest := private.contest_seed_make(6, 'seed-voting', 'voting', '{
    "zh-Hant": {"name": "夜間出動", "theme": "天黑以後的模型", "description": "霓虹、月光、手電筒，光源不限。", "reminder": "每人五票，不能投給自己。"},
    "en": {"name": "Night Shift", "theme": "Figures after dark", "description": "Neon, moonlight or a torch: any light will do.", "reminder": "Five votes each, none for yourself."},
    "ja": {"name": "夜の出動", "theme": "日が暮れてからのフィギュア", "description": "ネオン、月明かり、懐中電灯。光源は自由です。", "reminder": "一人五票、自分の作品には投票できません。"}
  }', jsonb_build_object(
    'submission_start_at', now() - 20 * v_day, 'submission_end_at', now() - 4 * v_day,
    'voting_planned_start_at', now() - 2 * v_day, 'voting_end_at', now() + 3 * v_day,
    'voting_duration_seconds', 432000, 'expected_publish_at', now() + 5 * v_day
  ), 5, 3, v_tiers);
  perform private.contest_seed_enter(v_contest, p_viewer, true);
  v_other := private.contest_seed_enter(v_contest, p_viewer);
  update private.contest_entries set is_showcase = true where id = v_other;
  perform private.contest_seed_enter(v_contest, p_viewer) from generate_series(1, 4);
  insert into private.contest_votes (contest_id, entry_id, voter_id)
  select v_contest, id, p_viewer from private.contest_entries
  where contest_id = v_contest and user_id <> p_viewer and not is_showcase
  order by entered_at limit 3;
  update private.contest_entries set display_stopped_at = now()
  where id = (
    select entry_id from private.contest_votes
    where contest_id = v_contest and voter_id = p_viewer order by created_at offset 1 limit 1
  );
  select entry_id into v_other from private.contest_votes
  where contest_id = v_contest and voter_id = p_viewer order by created_at offset 2 limit 1;
  if found then
    v_case := private.contest_open_case(
      v_contest, 'votes_struck', 'cheating', '這張票與其他帳號的投票時間和裝置相同。', v_other, p_viewer
    );
    perform private.contest_record_appeal(v_case, 'open');
  end if;

  v_contest := private.contest_seed_make(7, 'seed-counting', 'voting', '{
    "zh-Hant": {"name": "海邊假期", "theme": "帶模型去看海"},
    "en": {"name": "Seaside Holiday", "theme": "Take your figures to the sea"},
    "ja": {"name": "海辺の休日", "theme": "フィギュアと海へ"}
  }', jsonb_build_object(
    'submission_start_at', now() - 30 * v_day, 'submission_end_at', now() - 12 * v_day,
    'voting_planned_start_at', now() - 8 * v_day, 'voting_end_at', now() - 1 * v_day,
    'voting_duration_seconds', 604800, 'expected_publish_at', now() + 2 * v_day
  ));
  perform private.contest_seed_enter(v_contest, p_viewer, true, 6);
  perform private.contest_seed_enter(v_contest, p_viewer, false, votes)
  from unnest(array[4, 9]) votes;
  insert into private.contest_votes (contest_id, entry_id, voter_id)
  select v_contest, id, p_viewer from private.contest_entries
  where contest_id = v_contest and user_id <> p_viewer;

  perform private.contest_seed_published(p_viewer, v_tiers);

  v_contest := private.contest_seed_make(10, 'seed-aborted', 'submission', '{
    "zh-Hant": {"name": "雪地行軍", "theme": "白色的世界"},
    "en": {"name": "Snow March", "theme": "A world in white"},
    "ja": {"name": "雪中行軍", "theme": "白い世界"}
  }', jsonb_build_object(
    'submission_start_at', now() - 60 * v_day, 'submission_end_at', now() + 1 * v_day
  ));
  perform private.contest_set_phase(v_contest, 'aborted', '{
    "zh-Hant": "投稿作品太少，這一屆先暫停，之後再與大家見面。",
    "en": "Too few entries came in, so this round is called off. We will be back.",
    "ja": "応募作品が少なかったため、今回は中止します。またの機会に。"
  }');
  update private.contests set
    aborted_at = now() - 50 * v_day, submission_end_at = now() - 46 * v_day
  where id = v_contest;
end
$$;

-- The two past contests with results: one with ties, awards and a correction, one archived.
create function private.contest_seed_published(p_viewer uuid, p_tiers jsonb) returns void
language plpgsql set search_path = '' as $$
declare
  v_day constant interval := interval '1 day';
  v_contest uuid;
  v_mine uuid;
  v_removed uuid;
  v_disqualified uuid;
  v_case uuid;
begin
  v_contest := private.contest_seed_make(8, 'seed-published', 'voting', '{
    "zh-Hant": {"name": "第一屆人氣票選", "theme": "你最得意的一張", "description": "第一屆不限題材，選出大家最喜歡的作品。"},
    "en": {"name": "First Community Vote", "theme": "The shot you are proudest of", "description": "Any subject: the first round looks for everyone’s favourite."},
    "ja": {"name": "第1回人気投票", "theme": "いちばん自慢の一枚", "description": "第1回はテーマ自由。みんなのお気に入りを選びます。"}
  }', jsonb_build_object(
    'submission_start_at', now() - 45 * v_day, 'submission_end_at', now() - 30 * v_day,
    'voting_planned_start_at', now() - 28 * v_day, 'voting_end_at', now() + 1 * v_day,
    'voting_duration_seconds', 604800
  ), 3, 3, p_tiers);
  v_mine := private.contest_seed_enter(v_contest, p_viewer, true, 12, true);
  if v_mine is not null then
    v_case := private.contest_open_case(
      v_contest, 'entry_disqualified', 'off_theme', '作品與題材的關聯不清楚。', v_mine
    );
    perform private.contest_record_appeal(v_case, 'open');
    perform private.contest_record_appeal(v_case, 'decided', 'granted');
  end if;
  perform private.contest_seed_enter(v_contest, p_viewer, false, votes, true)
  from unnest(array[18, 12, 7, 0]) votes;
  v_disqualified := private.contest_seed_enter(v_contest, p_viewer, false, 15, true);
  insert into private.contest_entries (contest_id) values (v_contest) returning id into v_removed;
  insert into private.contest_votes (contest_id, entry_id)
  select v_contest, v_removed from generate_series(1, 3);

  update private.contests set voting_end_at = now() - 21 * v_day where id = v_contest;
  perform private.contest_publish(v_contest);
  if v_disqualified is not null then
    perform private.contest_open_case(
      v_contest, 'entry_disqualified', 'plagiarism', '照片取自他人的作品。', v_disqualified
    );
  end if;
  perform private.contest_publish(v_contest);
  update private.contests set published_at = now() - 18 * v_day where id = v_contest;
  update private.contest_results set created_at = now() - (19 - version) * v_day
  where contest_id = v_contest;

  v_contest := private.contest_seed_make(9, 'seed-archive', 'voting', '{
    "zh-Hant": {"name": "春日野餐", "theme": "草地上的一餐"},
    "en": {"name": "Spring Picnic", "theme": "A meal on the grass"},
    "ja": {"name": "春のピクニック", "theme": "草の上のごはん"}
  }', jsonb_build_object(
    'submission_start_at', now() - 230 * v_day, 'submission_end_at', now() - 215 * v_day,
    'voting_planned_start_at', now() - 212 * v_day, 'voting_end_at', now() - 205 * v_day,
    'voting_duration_seconds', 604800
  ));
  perform private.contest_seed_enter(v_contest, p_viewer, false, votes, true)
  from unnest(array[11, 8, 5]) votes;
  perform private.contest_publish(v_contest);
  update private.contests set
    published_at = now() - 200 * v_day, votes_cleared_at = now() - 20 * v_day
  where id = v_contest;
  update private.contest_results set created_at = now() - 200 * v_day where contest_id = v_contest;
end
$$;
