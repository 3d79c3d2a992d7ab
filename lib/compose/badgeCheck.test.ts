/**
 * @jest-environment <rootDir>/dev/testing/backendEnvironment.js
 */
import { AppState, type AppStateStatus } from 'react-native'

import { START_TIMEOUT, startBackend, type Client, type TestBackend } from '@/dev/testing/backend'
import { checkBadgeCelebration } from '@/lib/compose/badgeCheck'
import {
  celebratePostSuccess,
  finishCelebration,
  resetCelebrations,
  useCelebrations,
} from '@/lib/compose/celebrations'
import { useSessionStore } from '@/lib/core/session/session'
import { i18n } from '@/lib/core/texts/i18n'
import { buildCrossPostPayload } from '@/lib/post/crossPost'
import { closeCrossPostSheet, useCrossPostSheet } from '@/lib/post/crossPostSheet'
import { addPost, newMember, operator, type Member } from '@/supabase/tests/members'

let mockClient: Client
jest.mock('@/lib/core/backend/supabase', () => ({
  get supabase() {
    return mockClient
  },
}))

const DAY = 86_400_000

let backend: TestBackend
let member: Member
beforeAll(async () => {
  backend = await startBackend()
}, START_TIMEOUT)
afterAll(() => backend.close())

beforeEach(async () => {
  await i18n.changeLanguage('en')
  member = await newMember(backend)
  mockClient = member.client as Client
  useSessionStore.setState({ session: { user: { id: member.id } } as never })
  await operator(backend).from('user_badges').delete().eq('user_id', member.id).throwOnError()
})
afterEach(() => {
  resetCelebrations()
  closeCrossPostSheet()
})

const queue = () => useCelebrations.getState().queue

async function award(badges: Record<string, number>) {
  const now = Date.now()
  const rows = Object.entries(badges).map(([badge_code, daysAgo]) => ({
    user_id: member.id,
    badge_code,
    earned_at: new Date(now - daysAgo * DAY).toISOString(),
  }))
  await operator(backend).from('user_badges').insert(rows).throwOnError()
}

test('new badges are celebrated once, the latest first, and then count as seen', async () => {
  const { data: known } = await operator(backend).from('badge_definitions').select('code').limit(3)
  const [older, newest, old] = known!.map(({ code }) => code as string)
  await award({ [older!]: 2, [newest!]: 1, [old!]: 15 })

  await checkBadgeCelebration(member.id)
  await checkBadgeCelebration(member.id)
  expect(queue()).toHaveLength(1)
  const [celebration] = queue()
  expect(celebration).toMatchObject({ badges: [{ code: newest }, { code: older }] })

  finishCelebration(celebration!.id)
  expect(queue()).toEqual([])
  const unseen = async () => {
    const { data } = await member.client
      .from('user_badges')
      .select('badge_code')
      .match({ user_id: member.id, seen: false })
    return data!.map(({ badge_code }) => badge_code)
  }
  for (let tries = 0; tries < 50 && (await unseen()).length > 1; tries++);
  expect(await unseen()).toEqual([old])
})

test('each new post is celebrated in turn, the first one with a title of its own', async () => {
  const crossPost = buildCrossPostPayload({ postId: 'p', imageCount: 1 })
  const post = { thumb: null, crossPost, openShareInstead: false }
  await addPost(backend, member)
  await celebratePostSuccess(member.id, post)
  await addPost(backend, member)
  await celebratePostSuccess(member.id, post)
  const titles = () => queue().map((item) => item.kind === 'post' && item.title)
  expect(titles()).toEqual(['Your first post is live', 'Your post is live!'])
  finishCelebration(queue()[1]!.id)
  expect(titles()).toHaveLength(2)
  finishCelebration(queue()[0]!.id)
  expect(titles()).toEqual(['Your post is live!'])

  resetCelebrations()
  await celebratePostSuccess(member.id, { ...post, openShareInstead: true })
  expect(queue()).toEqual([])
  expect(useCrossPostSheet.getState().shown).toMatchObject({ payload: crossPost })

  closeCrossPostSheet()
  useSessionStore.setState({ session: null })
  await celebratePostSuccess(member.id, post)
  await celebratePostSuccess(member.id, { ...post, openShareInstead: true })
  expect([queue(), useCrossPostSheet.getState().shown]).toEqual([[], null])
})

test('a post is celebrated only once its author is back in the app', async () => {
  const crossPost = buildCrossPostPayload({ postId: 'p', imageCount: 1 })
  const { currentState } = AppState
  AppState.currentState = 'background'
  let comeBack = (_state: AppStateStatus) => {}
  const isAway = new Promise<void>((waits) => {
    jest.mocked(AppState.addEventListener).mockImplementationOnce((_type, listener) => {
      comeBack = listener
      waits()
      return { remove: () => {} } as ReturnType<typeof AppState.addEventListener>
    })
  })
  const post = { thumb: null, crossPost, openShareInstead: false }
  const celebrating = celebratePostSuccess(member.id, post)
  await Promise.race([isAway, celebrating])
  expect(queue()).toEqual([])
  AppState.currentState = currentState
  comeBack('active')
  await celebrating
  expect(queue()).toHaveLength(1)
})
