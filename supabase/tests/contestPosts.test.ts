/**
 * @jest-environment <rootDir>/dev/testing/backendEnvironment.js
 */
import { START_TIMEOUT, startBackend, type TestBackend } from '@/dev/testing/backend'

import {
  entered,
  entryOf,
  newContest,
  postOf,
  publishResults,
  read,
  setPhase,
  vote,
} from './contestSteps'
import { editPost, newMember, newMembers, outcome, visitor, type Member } from './members'

let backend: TestBackend
let author: Member, voter: Member
beforeAll(async () => {
  backend = await startBackend()
  ;({ author, voter } = await newMembers(backend, 'author', 'voter'))
}, START_TIMEOUT)
afterAll(() => backend.close())

describe('what contests do to posts', () => {
  const edit = (who: Member, post: string, changes: object, p_contest_ack: string[] = []) =>
    outcome(editPost(who, post, { p_contest_ack, ...changes }))
  async function otherImage(who: Member) {
    const path = `${who.id}/other.jpg`
    await who.client.storage
      .from('post-images')
      .upload(path, new Uint8Array([0xff, 0xd8]), { contentType: 'image/jpeg' })
    return { p_images: [{ path, width: 800, height: 600, crop: null }] }
  }

  test('pictures and text of a locked entry cannot be edited unless it is withdrawn', async () => {
    const member = await newMember(backend)
    const contest = await newContest(backend, 'review', { slug: 'night' })
    const post = await postOf(backend, await entered(backend, member, contest))
    const named = [{ contest_id: contest, slug: 'night', name: { en: 'Night' } }]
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
    expect(await edit(member, post, await otherImage(member))).toBe(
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
    expect((await entryOf(backend, post)).state).toBe('withdrawn')
    expect(await outcome(member.client.from('posts').delete().eq('id', post))).toBe('ok')
  })

  test('the pictures of a locked entry cannot be deleted before the account', async () => {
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
    const contest = await newContest(backend, 'voting')
    await entered(backend, member, contest)
    const removed = async () => (await bucket.remove(paths)).data?.map((file) => file.name)
    expect(await removed()).toEqual([`${member.id}/loose.jpg`])
    await member.client.rpc('delete_account').throwOnError()
    expect(await removed()).toHaveLength(2)
  })

  test('changing the pictures after the results hides the entry but keeps its rank', async () => {
    const member = await newMember(backend)
    const contest = await newContest(backend, 'voting')
    const entry = await entered(backend, member, contest)
    await vote(voter, contest, entry).throwOnError()
    await setPhase(backend, contest, 'post_vote_review')
    await publishResults(backend, contest)
    const post = await postOf(backend, entry)
    expect(await edit(member, post, await otherImage(member))).toBe(
      'P0001 修改這件已公布參賽作品的圖片會停止該場展示，需要先確認',
    )
    expect(await edit(member, post, await otherImage(member), [contest])).toBe('ok')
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

  test('deleting an account withdraws its entries and makes its votes anonymous', async () => {
    const leaver = await newMember(backend)
    const contest = await newContest(backend, 'voting')
    const [own, rival] = [
      await entered(backend, leaver, contest),
      await entered(backend, author, contest),
    ]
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
