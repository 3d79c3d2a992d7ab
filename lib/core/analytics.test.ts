const mockCalls: unknown[][] = []
const mockStart = jest.fn()

jest.mock('posthog-react-native', () => {
  const record =
    (name: string) =>
    (...args: unknown[]) =>
      void mockCalls.push([name, ...args])
  return {
    PostHog: class {
      optIn = record('optIn')
      optOut = record('optOut')
      identify = record('identify')
      capture = record('capture')
      reset = record('reset')
      constructor(...args: unknown[]) {
        mockStart(...args)
      }
    },
  }
})
const mockReport = jest.fn()
jest.mock('@/lib/core/texts/errors', () => ({
  reportBackgroundFailure: (...report: unknown[]) => mockReport(...report),
}))
const mockSettings = { postHogKey: 'key', postHogHost: 'https://events.test' }
jest.mock('@/lib/core/settings', () => ({ settings: mockSettings }))

/** The module keeps one client for a run of the app. */
function startApp() {
  jest.resetModules()
  return jest.requireActual<typeof import('@/lib/core/analytics')>('./analytics')
}

beforeEach(() => {
  mockCalls.length = 0
  mockStart.mockReset()
  mockReport.mockReset()
  mockSettings.postHogKey = 'key'
})

test('with consent, events from during the start are sent after it, identity first', async () => {
  const { initAnalytics, setAnalyticsConsent, identifyUser, track } = startApp()
  setAnalyticsConsent(true)
  track('share_pressed')
  const starts = [initAnalytics(), initAnalytics()]
  track('search_performed', { query: 'a' })
  identifyUser('kai')
  identifyUser('mei')
  track('follow_toggled', { following: true })

  expect(await Promise.all(starts)).toEqual(['ready', 'ready'])
  expect(mockStart).toHaveBeenCalledTimes(1)
  expect(mockStart.mock.calls[0]?.[1]).toMatchObject({ defaultOptIn: false, disableGeoip: true })
  expect(mockCalls).toEqual([
    ['optIn'],
    ['identify', 'mei'],
    ['capture', 'search_performed', { query: 'a' }],
    ['capture', 'follow_toggled', { following: true }],
  ])
})

test('a sign-up is attributed to the new member, who is identified right after it', async () => {
  const { initAnalytics, setAnalyticsConsent, identifyUser, trackSignupCompleted } = startApp()
  const start = initAnalytics()
  setAnalyticsConsent(true)
  trackSignupCompleted({ has_city: true })
  // The app renders the new profile, and identifies its member, only after the caller has returned.
  await Promise.resolve()
  await Promise.resolve()
  identifyUser('mei')
  await start
  expect(mockCalls.map(([name]) => name)).toEqual(['optIn', 'identify', 'capture'])
})

test('events are not queued without consent, and dropped when it is withdrawn', async () => {
  const { initAnalytics, setAnalyticsConsent, identifyUser, track } = startApp()
  const start = initAnalytics()
  track('share_pressed')
  setAnalyticsConsent(true)
  track('share_pressed')
  identifyUser('mei')
  setAnalyticsConsent(false)
  await start
  expect(mockCalls).toEqual([['optOut']])
  setAnalyticsConsent(true)
  expect(mockCalls).toEqual([['optOut'], ['optIn']])
})

test('a failed start is reported, and the next one sends the events queued during it', async () => {
  jest.spyOn(console, 'error').mockImplementationOnce(() => {})
  const { initAnalytics, setAnalyticsConsent, track } = startApp()
  setAnalyticsConsent(true)
  mockStart.mockImplementationOnce(() => {
    throw new Error('no storage')
  })
  const start = initAnalytics()
  track('post_created')
  expect(await start).toBe('failed')
  expect(mockReport).toHaveBeenCalledWith(new Error('no storage'), 'analytics init failed')

  track('share_pressed')
  expect(await initAnalytics()).toBe('ready')
  expect(mockCalls).toEqual([['optIn'], ['capture', 'post_created', {}]])
})

test('the source of a sign-up is set once, and then stays with the member', async () => {
  const { initAnalytics, resetAnalytics, trackSignupCompleted } = startApp()
  await initAnalytics()
  mockCalls.length = 0
  trackSignupCompleted({ has_city: true })
  resetAnalytics()
  expect(mockCalls).toEqual([
    [
      'capture',
      'signup_completed',
      { has_city: true, source: 'unknown', $set_once: { acquisition_source: 'unknown' } },
    ],
    ['reset'],
  ])
})

test('a build without a project key starts no client', async () => {
  mockSettings.postHogKey = ''
  const { initAnalytics, setAnalyticsConsent, track } = startApp()
  setAnalyticsConsent(true)
  expect(await initAnalytics()).toBe('ready')
  track('share_pressed')
  expect(mockStart).not.toHaveBeenCalled()
})

test('without consent the client sends no data, not even at its start or a sign-out', async () => {
  jest.useFakeTimers()
  const { PostHog } =
    jest.requireActual<typeof import('posthog-react-native')>('posthog-react-native')
  const requests = jest
    .spyOn(globalThis, 'fetch')
    .mockImplementation(async () => new Response('{}'))
  mockStart.mockImplementationOnce((key: string, options: object) => {
    // The real client instead of the mock.
    const client = new PostHog(key, { ...options, persistence: 'memory' })
    client.reset()
  })
  const started = startApp().initAnalytics()
  await jest.advanceTimersByTimeAsync(60_000)
  await started
  const sent = requests.mock.calls.filter(([, options]) => options?.body)
  expect(sent.map(([address]) => String(address))).toEqual([])
  jest.useRealTimers()
})
