/**
 * @jest-environment <rootDir>/dev/testing/backendEnvironment.js
 */
import { START_TIMEOUT, startBackend, type TestBackend } from '@/dev/testing/backend'

import { changeEntry, entered, newContest, read, setPhase, vote } from './contestSteps'
import { block, newMember, newMembers, outcome, visitor, type Member } from './members'

let backend: TestBackend
let author: Member, voter: Member
beforeAll(async () => {
  backend = await startBackend()
  ;({ author, voter } = await newMembers(backend, 'author', 'voter'))
}, START_TIMEOUT)
afterAll(() => backend.close())

describe('voting', () => {
  test('refuses forbidden votes, and lets members move and withdraw their own', async () => {
    const contest = await newContest(backend, 'voting', { votes: 1 })
    const rival = await newMember(backend)
    const enemy = await newMember(backend)
    const [good, own, showcase, stopped, blocked] = [
      await entered(backend, rival, contest),
      await entered(backend, voter, contest),
      await entered(backend, await newMember(backend), contest, 'is_showcase = true'),
      await entered(backend, await newMember(backend), contest, 'display_stopped_at = now()'),
      await entered(backend, enemy, contest),
    ]
    await block(enemy, voter)
    const other = await entered(backend, author, contest)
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
    await changeEntry(backend, other, 'display_stopped_at = now()')
    expect((await mine()).votes).toEqual([{ vote_id: votes[0].vote_id, unavailable: true }])

    const withdraw = () =>
      outcome(voter.client.rpc('contest_withdraw_vote', { p_vote: votes[0].vote_id }))
    expect(await withdraw()).toBe('ok')
    expect(await withdraw()).toBe('P0001 找不到這張票')
    expect(await mine()).toMatchObject({ remaining: 1, votes: [] })
    await setPhase(backend, contest, 'post_vote_review')
    expect(await outcome(vote(voter, contest, good))).toBe('P0001 目前不是這場活動的投票期間')
  })

  test('many requests at once cannot exceed the number of votes', async () => {
    const contest = await newContest(backend, 'voting', { votes: 2 })
    const entries: string[] = []
    for (let rival = 0; rival < 5; rival++) {
      entries.push(await entered(backend, await newMember(backend), contest))
    }
    const answers = await Promise.all(entries.map((entry) => outcome(vote(voter, contest, entry))))
    expect(answers.filter((answer) => answer === 'ok')).toHaveLength(2)
    expect(answers.filter((answer) => answer === 'P0001 你在這場活動的票已用完')).toHaveLength(3)
  })

  test('entries are read in pages of one random order, without vote counts', async () => {
    const contest = await newContest(backend, 'voting')
    const entries = [
      await entered(backend, author, contest),
      await entered(backend, await newMember(backend), contest),
      await entered(backend, await newMember(backend), contest),
    ]
    const first = await read(visitor(backend), 'contest_list_entries', {
      p_contest: contest,
      p_limit: 2,
    })
    const late = await entered(backend, await newMember(backend), contest)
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
