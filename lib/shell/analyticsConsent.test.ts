import { act, renderHook } from '@testing-library/react-native'

import { useSessionStore } from '@/lib/core/session/session'

import { useAnalyticsConsent } from '@/lib/shell/analyticsConsent'
import { beginAs, people, profileOf } from '@/lib/shell/fixture/members'

const mockAnalytics = {
  initAnalytics: jest.fn(),
  identifyUser: jest.fn(),
  resetAnalytics: jest.fn(),
  setAnalyticsConsent: jest.fn(),
}
jest.mock('@/lib/core/analytics', () => ({
  initAnalytics: () => mockAnalytics.initAnalytics(),
  identifyUser: (id: string) => mockAnalytics.identifyUser(id),
  resetAnalytics: () => mockAnalytics.resetAnalytics(),
  setAnalyticsConsent: (granted: boolean) => mockAnalytics.setAnalyticsConsent(granted),
}))
const mockReport = jest.fn()
jest.mock('@/lib/core/texts/errors', () => ({
  reportBackgroundFailure: (...report: unknown[]) => mockReport(...report),
}))

const consentingMember = {
  ...people.member,
  profile: profileOf('mei', { tos_agreed_at: '2026-01-01' }),
}
const wait = (ms: number) => act(() => jest.advanceTimersByTimeAsync(ms))

beforeEach(() => {
  jest.useFakeTimers()
  jest.clearAllMocks()
  mockAnalytics.initAnalytics.mockResolvedValue('ready')
})
afterEach(() => jest.useRealTimers())

test('analytics only run for a member who agreed, and are reset after the sign-out', async () => {
  beginAs(people.member)
  renderHook(() => useAnalyticsConsent())
  expect(mockAnalytics.setAnalyticsConsent.mock.calls).toEqual([[false]])
  act(() => useSessionStore.setState(consentingMember))
  await wait(0)
  expect(mockAnalytics.setAnalyticsConsent).toHaveBeenLastCalledWith(true)
  expect(mockAnalytics.identifyUser.mock.calls).toEqual([['mei']])
  act(() => beginAs(people.visitor))
  expect(mockAnalytics.setAnalyticsConsent).toHaveBeenLastCalledWith(false)
  expect(mockAnalytics.resetAnalytics).toHaveBeenCalledTimes(1)
})

test('analytics stay off after three failed starts', async () => {
  mockAnalytics.initAnalytics.mockResolvedValue('failed')
  beginAs(consentingMember)
  renderHook(() => useAnalyticsConsent())
  await wait(4999)
  expect(mockAnalytics.initAnalytics).toHaveBeenCalledTimes(2)
  expect(mockReport).not.toHaveBeenCalled()
  await wait(1)
  expect(mockAnalytics.setAnalyticsConsent).toHaveBeenLastCalledWith(false)
  expect(mockReport).toHaveBeenCalledTimes(1)
  await wait(60_000)
  expect(mockAnalytics.initAnalytics).toHaveBeenCalledTimes(3)
})
