import { beginAs, people } from '@/lib/shell/fixture/members'
import { createGate } from '@/lib/shell/gating'
import { clearReturnTo, peekReturnTo, setReturnTo } from '@/lib/shell/returnPath'

const POST = '/post/3f2504e0-4f89-11d3-9a0c-0305e82c3301'

const at = (address: string) => ({
  segments: address.split('/').slice(1),
  path: address.replace(/\/\([^)]*\)/g, '') || '/',
})

function openApp() {
  const replace = jest.fn<void, [unknown]>()
  const dismissTo = jest.fn<void, [unknown]>()
  const pass = createGate({ replace, dismissTo })
  return {
    /** Returns where the gate sends somebody; undefined if they may stay. */
    go(person: keyof typeof people, address: string) {
      beginAs(people[person])
      replace.mockClear()
      dismissTo.mockClear()
      pass(people[person], at(address))
      return (replace.mock.lastCall ?? dismissTo.mock.lastCall)?.[0]
    },
    replace,
    dismissTo,
  }
}

beforeEach(() => {
  jest.useFakeTimers()
  clearReturnTo()
})
afterEach(() => jest.useRealTimers())

test.each([
  ['visitor', '/(tabs)', undefined],
  ['visitor', POST, undefined],
  ['visitor', '/messages', '/(auth)/sign-in'],
  ['visitor', '/(auth)/sign-in', undefined],
  ['visitor', '/(auth)/onboarding', '/(auth)/sign-in'],
  ['stillUnknown', '/messages', undefined],
  ['newcomer', '/(tabs)', undefined],
  ['newcomer', '/messages', '/(auth)/onboarding'],
  ['newcomer', '/(auth)/sign-in', '/(auth)/onboarding'],
  ['newcomer', '/(auth)/onboarding', undefined],
  ['memberWithOldTerms', POST, undefined],
  ['memberWithOldTerms', '/(auth)/onboarding', '/(auth)/reconsent'],
  ['memberWithOldTerms', '/(auth)/reconsent', undefined],
  ['memberWithoutSecondFactor', '/(tabs)', '/(auth)/mfa-challenge'],
  ['memberWithoutSecondFactor', POST, '/(auth)/mfa-challenge'],
  ['memberWithoutSecondFactor', '/(auth)/mfa-challenge', undefined],
  ['member', '/messages', undefined],
  ['member', '/(auth)/sign-in', '/(tabs)'],
] as const)('where the gate sends a %s at %s', (person, address, target) => {
  expect(openApp().go(person, address)).toBe(target)
})

test('a link to a private screen is remembered through all steps of the sign-in', () => {
  const app = openApp()
  app.go('visitor', '/messages')
  app.go('visitor', '/(auth)/sign-in')
  app.go('newcomer', '/(auth)/sign-in')
  app.go('newcomer', '/(auth)/onboarding')
  expect(app.go('member', '/(auth)/onboarding')).toBe('/messages')
  // The router hasn't navigated yet when the profile changes once more.
  expect(app.go('member', '/(auth)/onboarding')).toBe('/messages')
  expect(peekReturnTo()).toBeNull()
})

test('the next member is not sent to the screen where the last one signed out', () => {
  const app = openApp()
  app.go('member', '/messages')
  expect(app.go('visitor', '/messages')).toBe('/(auth)/sign-in')
  expect(app.go('member', '/(auth)/sign-in')).toBe('/(tabs)')
})

test('the tabs open when a remembered path does not', () => {
  const app = openApp()
  setReturnTo('/no-such-screen')
  app.go('member', '/(auth)/sign-in')
  jest.advanceTimersByTime(1999)
  expect(app.replace).toHaveBeenLastCalledWith('/no-such-screen')
  jest.advanceTimersByTime(1)
  expect(app.dismissTo).toHaveBeenLastCalledWith('/(tabs)')

  setReturnTo('/messages')
  app.go('member', '/(tabs)')
  app.go('member', '/(auth)/sign-in')
  app.go('member', '/messages')
  jest.advanceTimersByTime(2000)
  expect(app.replace).not.toHaveBeenCalled()
  expect(app.dismissTo).not.toHaveBeenCalled()
})

test.each([
  ['/(tabs)/compose', 'dismissTo'],
  ['/discover?tag=zaku', 'dismissTo'],
  ['/profile/badges', 'replace'],
  [POST, 'replace'],
] as const)('%s opens by %s after the sign-in', (path, way) => {
  const app = openApp()
  setReturnTo(path)
  app.go('member', '/(auth)/sign-in')
  expect(app[way]).toHaveBeenCalledWith(path)
})

test.each([
  [POST, POST],
  ['/market/browse', '/market/browse?tab=auctions'],
])('after the sign-in, the app returns to %s instead of opening it twice', (left, path) => {
  const app = openApp()
  app.go('visitor', left)
  setReturnTo(path)
  app.go('visitor', '/(auth)/sign-in')
  app.go('member', '/(auth)/sign-in')
  expect(app.dismissTo).toHaveBeenCalledWith(path)
})
