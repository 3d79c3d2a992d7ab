/**
 * @jest-environment <rootDir>/dev/testing/backendEnvironment.js
 */
import { onlineManager } from '@tanstack/react-query'
import { act, renderHook, waitFor } from '@testing-library/react-native'
import { Alert } from 'react-native'

import { START_TIMEOUT, startBackend, type TestBackend } from '@/dev/testing/backend'
import {
  dropResponses,
  failRequests,
  holdResponse,
  QueryWrapper,
  reconnect,
  signIn,
} from '@/dev/testing/phone'
import { queryClient } from '@/lib/core/queryClient'
import { useSessionStore, type ProfileRecord } from '@/lib/core/session/session'
import { i18n } from '@/lib/core/texts/i18n'
import { homeFeedPosts } from '@/lib/feed/news'
import { commentsKey } from '@/lib/post/comments'
import { postLists } from '@/lib/post/postCache'
import { useFilledShelves, useRenameShelf } from '@/lib/post/shelves'
import { useBadgeWall, useShowcaseToggle } from '@/lib/profile/badgeWall'
import { useBlocking } from '@/lib/profile/blocks'
import { useProfileForm } from '@/lib/profile/editProfile'
import { useFollow, useFollowsList, useMemberCounts } from '@/lib/profile/follows'
import { useFollowedMembers } from '@/lib/profile/memberSearch'
import { fetchMemberPosts } from '@/lib/profile/profilePosts'
import { useTitleChoice } from '@/lib/profile/titles'
import { addPosts, newMember, operator, type Member } from '@/supabase/tests/members'

jest.mock('@/lib/core/backend/supabase', () => jest.requireActual('@/dev/testing/phone'))
jest.mock('@/lib/core/session/authOperation', () => ({
  useAuthOperation: () => (userId: string) => ({
    userId,
    client: jest.requireMock('@/lib/core/backend/supabase').supabase,
    isCurrent: () => true,
    assertCurrent() {},
  }),
}))
jest.mock('expo-crypto', () => ({ randomUUID: jest.requireActual('node:crypto').randomUUID }))
jest.mock('expo-image-manipulator', () => jest.requireActual('@/dev/testing/smallPictures'))
jest.mock('expo-image-picker', () => ({
  requestMediaLibraryPermissionsAsync: async () => ({ granted: true }),
  launchImageLibraryAsync: async () => ({
    assets: [{ uri: 'file:///photo', width: 4, height: 3 }],
  }),
}))
jest.spyOn(Alert, 'alert')

let backend: TestBackend
let reader: Member
let friend: Member

beforeAll(async () => {
  backend = await startBackend()
  reader = await newMember(backend, { username: 'reader' })
  friend = await newMember(backend, { username: 'friend' })
  await friend.client
    .from('profiles')
    .update({ display_name: 'A, b (c) "d"' })
    .eq('id', friend.id)
    .throwOnError()
  signIn(reader)
}, START_TIMEOUT)
afterAll(() => backend.close())

beforeEach(() => {
  queryClient.clear()
  queryClient.setDefaultOptions({ queries: { gcTime: Infinity }, mutations: { gcTime: Infinity } })
  jest.mocked(Alert.alert).mockClear()
})

const render = <Value>(hook: () => Value) => renderHook(hook, { wrapper: QueryWrapper }).result

test('each page of posts continues where the one before it ended, pinned or not', async () => {
  // All posts have the same time, so the unpinned ones are ordered by their ids alone.
  const posts = await addPosts(backend, reader, 7)
  await reader.client.rpc('reorder_posts', { p_ids: posts.slice(0, 3) }).throwOnError()

  const found: string[] = []
  let cursor: Parameters<typeof fetchMemberPosts>[1] = null
  do {
    const page = await fetchMemberPosts(reader.id, cursor, 2)
    found.push(...page.posts.map(({ id }) => id))
    cursor = page.nextCursor as typeof cursor
  } while (cursor)
  expect(found).toEqual([...posts.slice(0, 3), ...posts.slice(3).sort().reverse()])
})

test('shelves do not look empty while their posts could not be read', async () => {
  const post = (await addPosts(backend, reader, 1))[0]!
  const { data: shelf } = await reader.client
    .from('post_shelves')
    .insert({ owner_id: reader.id, name: 'Window sill', sort_order: 0 })
    .select('id')
    .single()
    .throwOnError()
  await reader.client
    .from('post_shelf_items')
    .insert({ shelf_id: shelf.id, post_id: post })
    .throwOnError()

  failRequests(['post_shelf_items', 'request'])
  const shelves = render(() => useFilledShelves(reader.id, true))
  await waitFor(() => expect(shelves.current.query.isError).toBe(true))
  expect(shelves.current.shelves).toBeUndefined()

  reconnect()
  await act(async () => void (await shelves.current.query.refetch()))
  expect(shelves.current.shelves?.map(({ posts }) => posts.map(({ id }) => id))).toEqual([[post]])
})

test('a name of a shelf that is sent again after a lost response never replaces a newer one', async () => {
  const shelves = () => reader.client.from('post_shelves')
  const row = { owner_id: reader.id, name: 'Desk', sort_order: 1 }
  const { data: shelf } = await shelves().insert(row).select('id').single().throwOnError()
  const loseResponse = holdResponse('post_shelves')
  for (const name of ['Older', 'Newer']) {
    const rename = render(() => useRenameShelf(reader.id))
    await act(async () => rename.current.mutate({ id: shelf.id, name }))
  }
  // Enough for a rename that doesn't wait.
  await new Promise((done) => setTimeout(done, 300))
  loseResponse()
  await waitFor(() => expect(queryClient.isMutating()).toBe(0))
  const { data } = await shelves().select('name').eq('id', shelf.id).single().throwOnError()
  expect(data).toEqual({ name: 'Newer' })
})

test('a follow shows at once, wherever it counts', async () => {
  const follow = render(() => useFollow(friend.id))
  const counts = render(() => useMemberCounts(friend.id))
  const followers = render(() => useFollowsList(friend.id, 'followers'))
  await waitFor(() => expect(follow.current.followed).toBe(false))
  await waitFor(() => expect(counts.current.data?.followers).toBe(0))
  await waitFor(() => expect(followers.current.data).toEqual([]))

  act(() => follow.current.toggleFollow())
  await waitFor(() => expect(follow.current.followed).toBe(true))
  expect(counts.current.data?.followers).toBe(1)
  await waitFor(() => expect(followers.current.data?.map(({ id }) => id)).toEqual([reader.id]))
})

test('what a blocked member wrote leaves the feeds and threads before the refetch', async () => {
  const { id: userId } = await newMember(backend)
  const theirs = { id: 'theirs', author_id: userId }
  const other = { id: 'other', author_id: friend.id }
  const [feed, thread] = [postLists.feed('explore'), commentsKey('post')]
  queryClient.setQueryData(feed, { pages: [[theirs, other]] })
  queryClient.setQueryData(thread, { pages: [{ items: [theirs, other] }] })
  const blocking = render(useBlocking)
  await act(() => blocking.current.mutateAsync({ userId, blocked: true }))
  expect(queryClient.getQueryData(thread)).toEqual({ pages: [{ items: [other] }] })
  const { pages } = queryClient.getQueryData<{ pages: (typeof other)[][] }>(feed)!
  // With fewer posts, the page would count as the last one.
  expect(pages[0]).toHaveLength(2)
  const shown = homeFeedPosts({ tab: 'explore', pages, news: [], hasNextPage: true })
  expect(shown).toEqual([other])
})

test('followed members are found by any characters of their names', async () => {
  const search = (term: string) => render(() => useFollowedMembers(term))
  for (const [term, isFound] of [
    ['', true],
    ['A, b', true],
    ['(c) "D"', true],
    ['%', false],
  ] as const) {
    const found = search(term)
    await waitFor(() => expect(found.current.data).toHaveLength(isFound ? 1 : 0))
  }
})

test('a follow that is refused shows an error and is reverted', async () => {
  const blocker = await newMember(backend, { username: 'blocker' })
  await blocker.client
    .from('blocked_users')
    .insert({ blocker_id: blocker.id, blocked_id: reader.id })
    .throwOnError()
  const follow = render(() => useFollow(blocker.id))
  await waitFor(() => expect(follow.current.followed).toBe(false))
  act(() => follow.current.toggleFollow())
  await waitFor(() => expect(Alert.alert).toHaveBeenCalled())
  expect(follow.current.followed).toBe(false)
})

test('a follow that is stored shows no error, even if every response was lost', async () => {
  const stranger = await newMember(backend)
  const follow = render(() => useFollow(stranger.id))
  await waitFor(() => expect(follow.current.followed).toBe(false))
  dropResponses('/rest/v1/follows', 2)
  act(() => follow.current.toggleFollow())
  await waitFor(() => expect(queryClient.isMutating()).toBe(0))
  expect(follow.current.followed).toBe(true)
  expect(Alert.alert).not.toHaveBeenCalled()
})

test('a profile form stores only what was changed in it, also after a lost response', async () => {
  const profiles = () => operator(backend).from('profiles')
  const { data: profile } = await profiles().select().eq('id', reader.id).single().throwOnError()
  await profiles().update({ city: '台北市' }).eq('id', reader.id).throwOnError()
  const saved = jest.fn()
  const form = render(() => useProfileForm(profile as ProfileRecord, saved))
  await waitFor(() => expect(form.current.links.state).toBe('ready'))
  const stored = async () => {
    const row = profiles().select('city, bio, profile_links(handle)').eq('id', reader.id)
    return (await row.single().throwOnError()).data
  }

  act(() => form.current.change({ bio: ' Robots ' }))
  act(() => form.current.links.setText('instagram', '@photos'))
  dropResponses('/rest/v1/profiles', 2)
  await act(() => form.current.save())
  expect(Alert.alert).toHaveBeenCalledWith(expect.any(String), i18n.t('common:error.noAnswer'))
  expect(await stored()).toEqual({ city: '台北市', bio: 'Robots', profile_links: [] })

  act(() => form.current.change({ bio: '' }))
  await act(() => form.current.save())
  expect(saved).toHaveBeenCalledTimes(1)
  const profile_links = [{ handle: 'photos' }]
  expect(await stored()).toEqual({ city: '台北市', bio: null, profile_links })
})

test('links that are changed offline are refused at once, without a request', async () => {
  const own = useSessionStore.getState().profile!
  const form = render(() => useProfileForm(own, jest.fn()))
  await waitFor(() => expect(form.current.links.state).toBe('ready'))
  act(() => form.current.links.setText('x', 'robots'))
  const request = jest.spyOn(globalThis, 'fetch')
  onlineManager.setOnline(false)
  await act(() => form.current.save())
  const requests = request.mock.calls.length
  onlineManager.setOnline(true)
  request.mockRestore()
  expect(requests).toBe(0)
  expect(Alert.alert).toHaveBeenCalledWith(expect.any(String), i18n.t('errors:network'))
})

test('a second pinned badge keeps the first, and a seventh is refused with a message', async () => {
  const { data: badges } = await operator(backend)
    .from('badge_definitions')
    .select('code')
    .order('sort_weight')
    .limit(7)
    .throwOnError()
  const codes = badges.map(({ code }) => code)
  await operator(backend)
    .from('user_badges')
    .upsert(codes.map((badge_code) => ({ user_id: reader.id, badge_code })))
    .throwOnError()
  const wall = render(() => useBadgeWall(reader.id))
  const pin = render(() => useShowcaseToggle(reader.id))
  await waitFor(() => expect(wall.current.data).toBeDefined())
  for (const code of codes.slice(0, 6)) await act(() => pin.current.mutateAsync(code))
  expect(wall.current.data?.pinned).toEqual(codes.slice(0, 6))

  await act(() => pin.current.mutateAsync(codes[6]!).catch(() => {}))
  expect(Alert.alert).toHaveBeenCalledWith(expect.any(String), i18n.t('badges:showcaseLimit'))
})

test('a badge that is pinned while the response to another one is missing joins it', async () => {
  const wall = render(() => useBadgeWall(reader.id))
  const older = render(() => useShowcaseToggle(reader.id))
  const newer = render(() => useShowcaseToggle(reader.id))
  await waitFor(() => expect(wall.current.data?.pinned).toHaveLength(6))
  const [first, second, ...others] = wall.current.data!.pinned
  for (const code of [first!, second!]) await act(() => older.current.mutateAsync(code))

  const loseResponse = holdResponse('reorder_badges')
  await act(async () => older.current.mutate(first!))
  await act(async () => newer.current.mutate(second!))
  loseResponse()
  await waitFor(() => expect(wall.current.data?.pinned).toEqual([...others, first, second]))
})

async function wornTitles() {
  const { data } = await reader.client
    .from('profiles')
    .select('active_title_code, active_title_code2')
    .eq('id', reader.id)
    .single()
    .throwOnError()
  return Object.values(data)
}

test('a second title is worn beside the first', async () => {
  const choice = render(() => useTitleChoice(reader.id))
  await waitFor(() => expect(choice.current.query.data).toBeDefined())
  const [first, second] = choice.current.query.data!.offered.map(({ code }) => code)
  for (const code of [first!, second!]) {
    act(() => choice.current.toggle(code))
    await waitFor(() => expect(choice.current.query.data?.worn).toContain(code))
    await waitFor(() => expect(choice.current.isSaving).toBe(false))
  }
  expect(await wornTitles()).toEqual([first, second])
})

test('a choice that is sent again after a lost response never replaces a newer one', async () => {
  const older = render(() => useTitleChoice(reader.id))
  const newer = render(() => useTitleChoice(reader.id))
  await waitFor(() => expect(newer.current.query.data).toBeDefined())
  const [title] = newer.current.query.data!.offered
  const loseResponse = holdResponse('set_equipped_titles')
  await act(async () => older.current.toggle(title!.code))
  await act(async () => newer.current.clear())
  loseResponse()
  await waitFor(() => expect(queryClient.isMutating()).toBe(0))
  expect(await wornTitles()).toEqual([null, null])
})

test('earlier avatars are deleted, and the pictures of groups are kept', async () => {
  const folder = reader.client.storage.from('avatars')
  const options = { contentType: 'image/jpeg' }
  await folder.upload(`${reader.id}/group_1.jpg`, new Uint8Array(4), options)
  await folder.upload(`${reader.id}/avatar_1.jpg`, new Uint8Array(4), options)
  const { data: profile } = await operator(backend)
    .from('profiles')
    .update({ avatar_url: `${reader.id}/avatar_1.jpg` })
    .eq('id', reader.id)
    .select()
    .single()
    .throwOnError()

  const saved = jest.fn()
  const form = render(() => useProfileForm(profile as ProfileRecord, saved))
  await act(() => form.current.avatar.pick())
  await act(() => form.current.avatar.cut({ x: 0, y: 0, w: 1, h: 1 }))
  dropResponses('/rest/v1/profiles', 2)
  await act(() => form.current.save())
  expect(saved).not.toHaveBeenCalled()
  await act(() => form.current.save())
  expect(saved).toHaveBeenCalled()

  const inUse = useSessionStore.getState().profile!.avatar_url
  await waitFor(async () => {
    const { data: files } = await folder.list(reader.id)
    const stored = files!.map(({ name }) => `${reader.id}/${name}`)
    expect(stored.sort()).toEqual([inUse, `${reader.id}/group_1.jpg`])
  })
})
