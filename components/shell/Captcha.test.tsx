import { act, render, screen } from '@testing-library/react-native'
import { createRef } from 'react'

import { Captcha } from '@/components/shell/Captcha'
import { CAPTCHA_LIMIT_MS, type CaptchaHandle } from '@/lib/shell/captcha'

const mockWidget = {
  show: jest.fn(),
  hide: jest.fn(),
  say: (_data: string, _success?: boolean, _markUsed?: () => void) => {},
}
jest.mock('@hcaptcha/react-native-hcaptcha', () => {
  const { useImperativeHandle } = jest.requireActual<typeof import('react')>('react')
  return function Widget({ ref, onMessage }: { ref: never; onMessage: (message: object) => void }) {
    useImperativeHandle(ref, () => mockWidget)
    mockWidget.say = (data, success = false, markUsed) =>
      onMessage({ nativeEvent: { data }, success, markUsed })
    return null
  }
})

function mount() {
  const ref = createRef<CaptchaHandle>()
  render(<Captcha ref={ref} />)
  return () => ref.current!.getToken()
}

beforeEach(() => {
  jest.useFakeTimers()
  jest.clearAllMocks()
})
afterEach(() => jest.useRealTimers())

test('the token goes to the latest request, also after a puzzle was shown', async () => {
  const getToken = mount()
  const first = getToken()
  const second = getToken()
  await expect(first).resolves.toBeNull()
  const markUsed = jest.fn()
  mockWidget.say('open')
  expect(mockWidget.hide).not.toHaveBeenCalled()
  mockWidget.say('token', true, markUsed)
  await expect(second).resolves.toBe('token')
  expect(markUsed).toHaveBeenCalledTimes(1)
  expect(mockWidget.hide).toHaveBeenCalledTimes(1)
})

test.each([
  ['the member closes the puzzle', () => mockWidget.say('challenge-closed')],
  ['nothing happens for minutes', () => jest.advanceTimersByTime(CAPTCHA_LIMIT_MS)],
  ['the screen goes away', () => screen.unmount()],
])('there is no token when %s', async (_name, end) => {
  const answer = mount()()
  act(end)
  await expect(answer).resolves.toBeNull()
})

test('the timeout of a finished request does not end the next one', async () => {
  const getToken = mount()
  const first = getToken()
  jest.advanceTimersByTime(CAPTCHA_LIMIT_MS - 1)
  mockWidget.say('one', true)
  await expect(first).resolves.toBe('one')
  const second = getToken()
  jest.advanceTimersByTime(CAPTCHA_LIMIT_MS - 1)
  mockWidget.say('two', true)
  await expect(second).resolves.toBe('two')
})
