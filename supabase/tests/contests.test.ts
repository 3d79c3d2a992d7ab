/**
 * @jest-environment <rootDir>/dev/testing/backendEnvironment.js
 */
import { START_TIMEOUT } from '@/dev/testing/backend'

import {
  addPost,
  ban,
  block,
  newMember,
  operator,
  outcome,
  oweSecondFactor,
  visitor,
  type AnyClient,
  type Member,
} from './members'
import { startBackendWithConsole, type BackendWithConsole } from './operatorConsole'

const SUSPENDED = 'P0001 此帳號已被停權'
const SECOND_FACTOR = '42501 需完成兩步驟驗證（AAL2）才能執行此操作'
const EXCLUDED = 'P0001 你的帳號目前不能參加活動'
const UNKNOWN = 'P0002 這場活動不存在'

let backend: BackendWithConsole
let author: Member
let voter: Member
beforeAll(async () => {
  backend = await startBackendWithConsole()
  author = await newMember(backend, { username: 'author' })
  voter = await newMember(backend, { username: 'voter' })
}, START_TIMEOUT)
afterAll(() => backend.close())

let contests = 0

/** A contest of its own in the phase given, reached as operators reach it. */
async function contestIn(phase: string, values: object = {}): Promise<string> {
  const steps = ['upcoming', 'submission', 'review', 'voting', 'post_vote_review']
  const { awards = '[]', votes = 3, topN = 0 } = values as Record<string, unknown>
  const [made] = await backend.sql<{ id: string }>(
    `select private.contest_create('contest-${++contests}', '{"en": {"name": "Night"}}',
       jsonb_build_object('submission_end_at', now() + interval '1 day',
         'voting_duration_seconds', 86400), ${votes}, ${topN}, '${awards}') as id`,
  )
  if (phase === 'draft') return made!.id
  for (const step of steps.slice(0, steps.indexOf(phase) + 1)) await setPhase(made!.id, step)
  return made!.id
}
const setPhase = (contest: string, phase: string) =>
  backend.sql(`select private.contest_set_phase('${contest}', '${phase}')`)

const publish = async (contest: string) =>
  (
    await backend.sql<{ version: number }>(
      `select private.contest_publish('${contest}') as version`,
    )
  )[0]?.version

const enter = (who: Member, contest: string, post: string) =>
  who.client.rpc('contest_enter', { p_contest: contest, p_post: post })
const vote = (who: Member, contest: string, entry: string) =>
  who.client.rpc('contest_cast_vote', { p_contest: contest, p_entry: entry })

/** Enters a new post of the member, whatever the phase, and answers the entry's id. */
async function entered(who: Member, contest: string, values = ''): Promise<string> {
  const post = await addPost(backend, who)
  await backend.sql(
    `insert into private.contest_entries (contest_id, post_id, user_id)
       values ('${contest}', '${post}', '${who.id}')`,
  )
  if (values) await changeEntry(post, values)
  return (await entryOf(post)).id
}
const changeEntry = (post: string, values: string) =>
  backend.sql(`update private.contest_entries set ${values} where post_id = '${post}'`)
const entryOf = async (post: string) =>
  (
    await backend.sql<{ id: string; state: string }>(
      `select id, state from private.contest_entries where post_id = '${post}'`,
    )
  )[0]!
const postOf = async (entry: string) =>
  (
    await backend.sql<{ post_id: string }>(
      `select post_id from private.contest_entries where id = '${entry}'`,
    )
  )[0]!.post_id

const read = async (client: AnyClient, name: string, values: object = {}) =>
  (await client.rpc(name, values).throwOnError()).data
const eventsOf = async (who: Member) =>
  (
    await who.client
      .from('notifications')
      .select('type, payload')
      .like('type', 'contest%')
      .order('id')
      .throwOnError()
  ).data.map(({ payload }) => payload)

describe('phases', () => {
  test('follow the clock, and operators go one step at a time', async () => {
    const contest = await contestIn('upcoming')
    const phase = async () =>
      (await read(visitor(backend), 'contest_detail', { p_contest: contest })).phase
    const at = (column: string, hours: number) =>
      backend.sql(
        `update private.contests set ${column} = now() + interval '${hours} hours'
           where id = '${contest}'`,
      )
    expect(await phase()).toBe('upcoming')
    await expect(setPhase(contest, 'voting')).rejects.toMatchObject({
      message: 'a contest in upcoming cannot be set to voting',
    })
    await at('submission_start_at', -2)
    expect(await phase()).toBe('submission')
    await at('submission_end_at', -1)
    expect(await phase()).toBe('review')
    await setPhase(contest, 'voting')
    expect(await phase()).toBe('voting')
    await at('voting_end_at', -1)
    expect(await phase()).toBe('post_vote_review')
    await expect(setPhase(contest, 'published')).rejects.toBeTruthy()
  })

  test('drafts are for staff alone', async () => {
    const contest = await contestIn('draft')
    const detail = (who: { client: AnyClient }) =>
      outcome(who.client.rpc('contest_detail', { p_contest: contest }))
    expect(await detail({ client: visitor(backend) })).toBe(UNKNOWN)
    expect(await detail(voter)).toBe(UNKNOWN)
    const staff = await newMember(backend)
    await backend.sql(`insert into private.contest_staff (user_id) values ('${staff.id}')`)
    expect(await detail(staff)).toBe('ok')
  })

  test('times out of order and nameless contests are refused', async () => {
    const create = (content: string, schedule: string) =>
      backend.sql(`select private.contest_create('refused', '${content}', '${schedule}')`)
    await expect(create('{"en": {"name": " "}}', '{}')).rejects.toMatchObject({
      message: 'the contest needs a name',
    })
    await expect(
      create(
        '{"en": {"name": "Night"}}',
        '{"submission_start_at": "2030-01-02", "submission_end_at": "2030-01-01"}',
      ),
    ).rejects.toMatchObject({ message: 'the times of the contest are out of order' })
  })

  test('an abort and a new date reach everybody who takes part', async () => {
    const contest = await contestIn('submission')
    await entered(author, contest)
    await backend.sql(
      `select private.contest_announce('${contest}', 'delay', '{"en": "A day later"}',
         jsonb_build_object('submission_end_at', now() + interval '2 days'))`,
    )
    await setPhase(contest, 'aborted')
    const detail = await read(author.client, 'contest_detail', { p_contest: contest })
    expect(detail).toMatchObject({
      phase: 'aborted',
      announcements: [{ kind: 'delay', body: { en: 'A day later' } }],
    })
    expect(await eventsOf(author)).toEqual([
      { contest_id: contest, event: 'rescheduled' },
      { contest_id: contest, event: 'aborted' },
    ])
  })
})

describe('entering', () => {
  test('takes one public post with a picture of the own', async () => {
    const contest = await contestIn('submission')
    const member = await newMember(backend)
    const [plain, sensitive, hidden, removed, foreign, second] = [
      await addPost(backend, member),
      await addPost(backend, member, { is_nsfw: true }),
      await addPost(backend, member, { profile_only: true }),
      await addPost(backend, member, { status: 'removed' }),
      await addPost(backend, author),
      await addPost(backend, member),
    ]
    const { data: bare } = await operator(backend)
      .from('posts')
      .insert({ author_id: member.id })
      .select('id')
      .single()
      .throwOnError()
    const busy = await postOf(await entered(member, await contestIn('voting')))
    const awarded = await addPost(backend, member)
    await backend.sql(
      `insert into private.contest_entries (contest_id, post_id, user_id, awarded)
         values ('${await contestIn('draft')}', '${awarded}', '${member.id}', true)`,
    )

    const refusals: [string, string][] = [
      [foreign, '只能用自己的貼文報名'],
      [removed, '這則貼文目前不是公開狀態，不能參賽'],
      [sensitive, '標記為敏感內容的貼文不能參賽'],
      [hidden, '設為只在個人頁顯示的貼文須先關閉此設定才能報名'],
      [bare.id, '至少要有一張圖片的貼文才能參賽'],
      [awarded, '這件作品曾在活動中得獎，不能再次參賽'],
      [busy, '這件作品正在其他活動參賽中'],
    ]
    for (const [post, message] of refusals) {
      expect(await outcome(enter(member, contest, post))).toBe(`P0001 ${message}`)
    }

    const replace = (post: string) =>
      outcome(member.client.rpc('contest_replace_entry', { p_contest: contest, p_new_post: post }))
    await backend.sql(`delete from private.write_counts where user_id = '${member.id}'`)
    expect(await replace(second)).toBe('P0001 你在這場活動還沒有參賽作品')
    expect(await outcome(enter(member, contest, plain))).toBe('ok')
    expect(await outcome(enter(member, contest, second))).toBe('P0001 你在這場活動已有參賽作品')
    expect(await replace(plain)).toBe('P0001 這件作品已是你的參賽作品')
    expect(await replace(second)).toBe('ok')
    const mine = await read(member.client, 'contest_detail', { p_contest: contest })
    expect(mine).toMatchObject({ entry_count: 1, my_entry: { post_id: second } })
    expect(await read(member.client, 'contest_my_participation')).toMatchObject({
      items: expect.arrayContaining([
        expect.objectContaining({ entered: true, entry: { is_showcase: false }, votes: 0 }),
      ]),
    })

    const withdraw = () =>
      outcome(member.client.rpc('contest_withdraw_entry', { p_entry: mine.my_entry.id }))
    expect(await withdraw()).toBe('ok')
    expect(await withdraw()).toBe('P0001 找不到這筆參賽紀錄')
    await setPhase(contest, 'review')
    expect(await outcome(enter(member, contest, plain))).toBe('P0001 目前不在這場活動的徵件期間')
  })

  test('who may enter', async () => {
    const contest = await contestIn('submission')
    const excluded = await newMember(backend)
    await backend.sql(`insert into private.contest_exclusions (user_id) values ('${excluded.id}')`)
    const banned = await newMember(backend)
    await ban(backend, banned)
    const owing = await oweSecondFactor(backend, await newMember(backend))
    const cases: [Member, string][] = [
      [excluded, EXCLUDED],
      [banned, SUSPENDED],
      [owing, SECOND_FACTOR],
      [
        { ...author, client: visitor(backend) },
        '42501 permission denied for function contest_enter',
      ],
      [author, 'ok'],
    ]
    for (const [who, answer] of cases) {
      const post = await addPost(backend, who)
      expect(await outcome(enter(who, contest, post))).toBe(answer)
    }
  })
})

describe('voting', () => {
  test('refuses in a fixed order what may not have the vote', async () => {
    const contest = await contestIn('voting', { votes: 1 })
    const rival = await newMember(backend)
    const enemy = await newMember(backend)
    const [good, own, showcase, stopped, blocked] = [
      await entered(rival, contest),
      await entered(voter, contest),
      await entered(await newMember(backend), contest, 'is_showcase = true'),
      await entered(await newMember(backend), contest, 'display_stopped_at = now()'),
      await entered(enemy, contest),
    ]
    await block(enemy, voter)
    const other = await entered(author, contest)
    const refusals: [string, string][] = [
      [crypto.randomUUID(), '找不到這件參賽作品'],
      [own, '不能投票給自己的作品'],
      [showcase, '官方展示作品不開放投票'],
      [stopped, '這件作品目前無法投票'],
      [blocked, '這件作品目前無法投票'],
    ]
    for (const [entry, message] of refusals) {
      expect(await outcome(vote(voter, contest, entry))).toBe(`P0001 ${message}`)
    }
    expect((await vote(voter, contest, showcase)).error?.hint).toBe('CONTEST_ENTRY_SHOWCASE')
    expect(await outcome(vote(voter, contest, good))).toBe('ok')
    expect(await outcome(vote(voter, contest, good))).toBe('P0001 你已經投給這件作品了')
    expect(await outcome(vote(voter, contest, other))).toBe('P0001 你在這場活動的票已用完')

    const mine = () => read(voter.client, 'contest_my_votes', { p_contest: contest })
    const { votes, ...state } = await mine()
    expect(state).toMatchObject({ max_votes: 1, remaining: 0, can_vote: true, phase: 'voting' })
    expect(votes).toMatchObject([{ entry_id: good, unavailable: false, image_count: 1 }])
    const move = (who: Member, entry: string) =>
      outcome(
        who.client.rpc('contest_change_vote', { p_vote: votes[0].vote_id, p_new_entry: entry }),
      )
    expect(await move(author, other)).toBe('P0001 找不到這張票')
    expect(await move(voter, own)).toBe('P0001 不能投票給自己的作品')
    expect(await move(voter, other)).toBe('ok')
    await changeEntry(await postOf(other), 'display_stopped_at = now()')
    expect((await mine()).votes).toEqual([{ vote_id: votes[0].vote_id, unavailable: true }])

    const withdraw = () =>
      outcome(voter.client.rpc('contest_withdraw_vote', { p_vote: votes[0].vote_id }))
    expect(await withdraw()).toBe('ok')
    expect(await withdraw()).toBe('P0001 找不到這張票')
    expect(await mine()).toMatchObject({ remaining: 1, votes: [] })
    await setPhase(contest, 'post_vote_review')
    expect(await outcome(vote(voter, contest, good))).toBe('P0001 目前不是這場活動的投票期間')
  })

  test('many devices at once cannot exceed the votes', async () => {
    const contest = await contestIn('voting', { votes: 2 })
    const entries: string[] = []
    for (let rival = 0; rival < 5; rival++) {
      entries.push(await entered(await newMember(backend), contest))
    }
    const answers = await Promise.all(entries.map((entry) => outcome(vote(voter, contest, entry))))
    expect(answers.filter((answer) => answer === 'ok')).toHaveLength(2)
    expect(answers.filter((answer) => answer === 'P0001 你在這場活動的票已用完')).toHaveLength(3)
  })

  test('the entries page through one shuffled order, without counts', async () => {
    const contest = await contestIn('voting')
    const entries = [
      await entered(author, contest),
      await entered(await newMember(backend), contest),
      await entered(await newMember(backend), contest),
    ]
    const first = await read(visitor(backend), 'contest_list_entries', {
      p_contest: contest,
      p_limit: 2,
    })
    const late = await entered(await newMember(backend), contest)
    const rest = await read(visitor(backend), 'contest_list_entries', {
      p_contest: contest,
      p_seed: first.seed,
      p_as_of: first.as_of,
      p_after_key: first.next_key,
      p_limit: 2,
    })
    const shown = [...first.items, ...rest.items]
    expect(shown.map((item) => item.entry_id).sort()).toEqual(entries.sort())
    expect(shown.map((item) => item.entry_id)).not.toContain(late)
    expect(rest.next_key).toBeNull()
    expect(JSON.stringify(shown)).not.toContain('vote')
    expect(shown.find((item) => item.author.id === author.id)).toMatchObject({
      is_mine: false,
      is_showcase: false,
      cover: { path: `${author.id}/cover.jpg`, width: 800, height: 600, crop: null },
      author: { username: 'author' },
    })
  })
})

describe('what contests do to posts', () => {
  const edit = async (who: Member, post: string, changes: object, ack: string[] = []) =>
    outcome(
      who.client.rpc('update_post_with_media_v2', {
        p_contest_ack: ack,
        p_post_id: post,
        p_caption: null,
        p_categories: ['figma'],
        p_is_nsfw: false,
        p_profile_only: false,
        p_images: [{ path: `${who.id}/cover.jpg`, width: 800, height: 600, crop: null }],
        p_tag_ids: [],
        p_videos: [],
        p_scale: null,
        ...changes,
      }),
    )
  const otherImage = (who: Member) => ({
    p_images: [{ path: `${who.id}/other.jpg`, width: 800, height: 600, crop: null }],
  })

  test('a locked entry keeps its pictures and words, unless it leaves', async () => {
    const member = await newMember(backend)
    const contest = await contestIn('review')
    const post = await postOf(await entered(member, contest))
    const named = [{ contest_id: contest, slug: `contest-${contests}`, name: { en: 'Night' } }]
    const constraints = (who: Member) =>
      read(who.client, 'contest_post_constraints', { p_post: post })
    expect(await constraints(member)).toEqual({
      post_id: post,
      locked: true,
      lock_contests: named,
      withdraw_ack: named,
      image_ack: [],
    })
    expect(await constraints(voter)).toMatchObject({ locked: false, withdraw_ack: [] })

    expect(await edit(member, post, { p_categories: ['shf'] })).toBe('ok')
    expect(await edit(member, post, otherImage(member))).toBe(
      'P0001 參賽作品已截稿鎖定，結果公布前不能修改圖片或影片',
    )
    expect(await edit(member, post, { p_caption: 'new' })).toBe(
      'P0001 參賽作品已截稿鎖定，結果公布前不能修改文字',
    )
    expect(await edit(member, post, { p_is_nsfw: true })).toBe(
      'P0001 這則貼文正在活動參賽中，變更前需要確認撤賽',
    )
    expect(await outcome(member.client.from('posts').delete().eq('id', post))).toBe(
      'P0001 參賽中的貼文不能直接刪除，請改用隱藏或下架',
    )
    expect(await edit(member, post, { p_is_nsfw: true, p_caption: 'new' }, [contest])).toBe('ok')
    expect((await entryOf(post)).state).toBe('withdrawn')
    expect(await outcome(member.client.from('posts').delete().eq('id', post))).toBe('ok')
  })

  test('the files of a locked entry stay when a folder is emptied', async () => {
    const member = await newMember(backend)
    const bucket = member.client.storage.from('post-images')
    const paths = ['cover.jpg', 'cover_thumb.jpg', 'loose.jpg'].map(
      (name) => `${member.id}/${name}`,
    )
    for (const path of paths) {
      const { error } = await bucket.upload(path, new Uint8Array([0xff, 0xd8]), {
        contentType: 'image/jpeg',
      })
      expect(error).toBeNull()
    }
    const contest = await contestIn('voting')
    await entered(member, contest)
    const removed = async () => (await bucket.remove(paths)).data?.map((file) => file.name)
    expect(await removed()).toEqual([`${member.id}/loose.jpg`])
    await setPhase(contest, 'aborted')
    expect(await removed()).toHaveLength(2)
  })

  test('changed pictures end the display in published results, not the rank', async () => {
    const member = await newMember(backend)
    const contest = await contestIn('voting')
    const entry = await entered(member, contest)
    await vote(voter, contest, entry).throwOnError()
    await setPhase(contest, 'post_vote_review')
    await publish(contest)
    const post = await postOf(entry)
    expect(await edit(member, post, otherImage(member))).toBe(
      'P0001 修改這件已公布參賽作品的圖片會停止該場展示，需要先確認',
    )
    expect(await edit(member, post, otherImage(member), [contest])).toBe('ok')
    const results = await read(visitor(backend), 'contest_public_results', { p_contest: contest })
    expect(results.result.rows).toEqual([
      expect.objectContaining({
        rank: 1,
        votes: 1,
        available: false,
        unavailable_reason: 'unavailable',
      }),
    ])
  })

  test('a deleted account leaves its contests; its votes stay without a name', async () => {
    const leaver = await newMember(backend)
    const contest = await contestIn('voting')
    const [own, rival] = [await entered(leaver, contest), await entered(author, contest)]
    await vote(leaver, contest, rival).throwOnError()
    await vote(voter, contest, own).throwOnError()
    await leaver.client.rpc('delete_account').throwOnError()
    expect(
      await backend.sql(
        `select entry_id, voter_id from private.contest_votes where contest_id = '${contest}'`,
      ),
    ).toEqual([{ entry_id: rival, voter_id: null }])
    expect(
      await backend.sql(`select state, user_id from private.contest_entries where id = '${own}'`),
    ).toEqual([{ state: 'withdrawn', user_id: null }])
  })
})

describe('results', () => {
  const AWARDS = JSON.stringify([
    { rank_from: 1, rank_to: 1, badge_code: 'contest_001_rank_1', title_code: null },
    { rank_from: 2, rank_to: 3, badge_code: 'contest_001_rank_2', title_code: null },
  ])
  const badgesOf = async (who: Member) =>
    (
      await who.client
        .from('user_badges')
        .select('badge_code')
        .eq('user_id', who.id)
        .like('badge_code', 'contest%')
    ).data?.map((badge) => badge.badge_code)

  test('share ranks, give honours, and take them back when corrected', async () => {
    const contest = await contestIn('voting', { topN: 2, awards: AWARDS })
    const entrants = [
      await newMember(backend),
      await newMember(backend),
      await newMember(backend),
      await newMember(backend),
      await newMember(backend),
    ]
    const entries: string[] = []
    for (const [place, count] of [4, 2, 2, 1, 0].entries()) {
      const entry = await entered(entrants[place]!, contest)
      entries.push(entry)
      await backend.sql(
        `insert into private.contest_votes (contest_id, entry_id)
           select '${contest}', '${entry}' from generate_series(1, ${count})`,
      )
    }
    // Given by hand, so no result takes it back.
    await operator(backend)
      .from('user_badges')
      .insert({ user_id: entrants[4]!.id, badge_code: 'contest_001_rank_1' })
      .throwOnError()
    const results = () => read(visitor(backend), 'contest_public_results', { p_contest: contest })
    expect(
      await outcome(visitor(backend).rpc('contest_public_results', { p_contest: contest })),
    ).toBe('P0001 這場活動的結果尚未公布')
    await setPhase(contest, 'post_vote_review')
    expect(await publish(contest)).toBe(1)

    const { result } = await results()
    expect(result).toMatchObject({ version: 1, corrected: false, entry_count: 5, award_count: 3 })
    expect(result.rows.map((row: { rank: number }) => row.rank)).toEqual([1, 2, 2, 4, null])
    expect(result.rows[0]).toMatchObject({
      entry_id: entries[0],
      votes: 4,
      awarded: true,
      badge: { code: 'contest_001_rank_1', icon: 'crown' },
    })
    expect(await badgesOf(entrants[2]!)).toEqual(['contest_001_rank_2'])
    expect(await eventsOf(entrants[0]!)).toContainEqual({
      contest_id: contest,
      event: 'awarded',
      rank: 1,
    })
    expect(await eventsOf(entrants[4]!)).toContainEqual({ contest_id: contest, event: 'published' })

    await backend.sql(
      `select private.contest_open_case('${contest}', 'entry_disqualified', 'plagiarism', 'copied',
         '${entries[0]}')`,
    )
    expect(await publish(contest)).toBe(2)
    expect((await results()).result).toMatchObject({
      version: 2,
      corrected: true,
      disqualified: [{ category: 'plagiarism', count: 1 }],
      versions: [{ kind: 'published' }, { kind: 'correction' }],
    })
    expect(await badgesOf(entrants[0]!)).toEqual([])
    expect(await badgesOf(entrants[2]!)).toEqual(['contest_001_rank_1'])
    expect(await badgesOf(entrants[4]!)).toEqual(['contest_001_rank_1'])
  })

  test('the history pages from the latest end', async () => {
    for (const end of ['published', 'aborted']) {
      const contest = await contestIn(end === 'published' ? 'post_vote_review' : 'submission')
      await (end === 'published' ? publish(contest) : setPhase(contest, 'aborted'))
    }
    const page = (before: object = {}) =>
      read(visitor(backend), 'contest_history', { p_limit: 1, ...before })
    const first = await page()
    expect(first.items).toMatchObject([{ status: 'aborted', result: null }])
    const second = await page({
      p_before_at: first.next.before_at,
      p_before_id: first.next.before_id,
    })
    expect(second.items).toMatchObject([
      { status: 'published', result: { version: 1, entry_count: 0, corrected: false } },
    ])
  })
})

describe('cases', () => {
  const openCase = async (values: string) =>
    (await backend.sql<{ id: string }>(`select private.contest_open_case(${values}) as id`))[0]!.id
  const notice = (who: Member, id: string) =>
    who.client.rpc('contest_open_notice', { p_notice: id })

  test('struck votes stay used, and a granted appeal brings them back', async () => {
    const contest = await contestIn('voting', { votes: 1 })
    const suspect = await newMember(backend)
    const rival = await newMember(backend)
    await vote(suspect, contest, await entered(rival, contest)).throwOnError()
    const id = await openCase(
      `'${contest}', 'votes_struck', 'cheating', 'same device', null, '${suspect.id}'`,
    )
    const mine = () => read(suspect.client, 'contest_my_votes', { p_contest: contest })
    expect(await mine()).toMatchObject({ remaining: 0, votes: [] })
    expect(await eventsOf(rival)).toContainEqual({ contest_id: contest, event: 'case_progress' })

    await ban(backend, suspect)
    expect((await notice(suspect, id)).data).toMatchObject({
      notice_id: id,
      contest_name: { en: 'Night' },
      case_code: expect.stringMatching(/^C-[A-Z2-9]{8}$/),
      role: 'voter',
      impact: 'votes_struck',
      struck_votes: 1,
      delivery_state: 'opened',
      appeal_channels: { email: null },
      appeals: [],
    })
    expect(await outcome(notice(voter, id))).toBe('P0002 找不到這則處分通知')

    await backend.sql(`select private.contest_record_appeal('${id}', 'open')`)
    await backend.sql(`select private.contest_record_appeal('${id}', 'decided', 'granted')`)
    expect((await mine()).votes).toHaveLength(1)
    expect((await notice(suspect, id)).data).toMatchObject({
      decision: 'overturned',
      appeals: [{ state: 'decided', outcome: 'granted', channel: 'dm' }],
    })
    expect(await eventsOf(suspect)).toEqual([
      { notice_id: id },
      { notice_id: id, event: 'appeal_decided', outcome: 'granted' },
    ])
  })

  test('a disqualified entry keeps its place until it is restored', async () => {
    const contest = await contestIn('submission')
    const member = await newMember(backend)
    const entry = await entered(member, contest)
    const id = await openCase(`'${contest}', 'entry_disqualified', 'off_theme', 'why', '${entry}'`)
    expect(await outcome(enter(member, contest, await addPost(backend, member)))).toBe(EXCLUDED)
    await backend.sql(
      `update private.contest_cases set appeal_deadline_at = now() where id = '${id}'`,
    )
    await backend.sql(`select private.contest_decide_case('${id}', 'no_action')`)
    expect((await entryOf(await postOf(entry))).state).toBe('active')
    expect(await eventsOf(member)).toEqual([
      { notice_id: id },
      { notice_id: id, event: 'deadline_changed' },
      { notice_id: id, event: 'case_revoked' },
    ])
  })
})

test('the sample contests show every phase, and are made anew each time', async () => {
  const viewer = await newMember(backend)
  for (let post = 0; post < 4; post++) await addPost(backend, viewer)
  for (let member = 0; member < 6; member++) {
    const other = await newMember(backend)
    for (let post = 0; post < 3; post++) await addPost(backend, other)
  }
  const seed = () => backend.sql(`select private.contest_seed('${viewer.id}')`)
  await seed()
  await seed()
  const rows = await backend.sql<{ phase: string }>(
    `select private.contest_phase(c) as phase from private.contests c
       where slug like 'seed-%' order by id`,
  )
  expect(rows.map((row) => row.phase)).toEqual([
    'draft',
    'upcoming',
    'upcoming',
    'submission',
    'review',
    'voting',
    'post_vote_review',
    'published',
    'published',
    'aborted',
  ])
  const { result } = await read(viewer.client, 'contest_public_results', {
    p_contest: 'c0000000-0000-4000-8000-000000000008',
  })
  expect(
    result.rows.find((row: { author?: { id: string } }) => row.author?.id === viewer.id),
  ).toMatchObject({ rank: 2, awarded: true, restored_during_voting: true })
  expect((await read(viewer.client, 'contest_list')).contests.length).toBeGreaterThanOrEqual(6)
})
