import type AsyncStorage from '@react-native-async-storage/async-storage'

import {
  clearOtpCooldown,
  loadOtpCooldown,
  OTP_COOLDOWN_KEY,
  saveOtpCooldown,
} from '@/lib/shell/otpCooldown'

const storage = jest.requireMock<typeof AsyncStorage>('@react-native-async-storage/async-storage')

const NOW = 1_800_000_000_000
const in_ = (seconds: number) => NOW + seconds * 1000
const stored = () => storage.getItem(OTP_COOLDOWN_KEY)

beforeEach(() => storage.clear())

test('the cooldown continues after a restart, with the address that got the code', async () => {
  await saveOtpCooldown(60, ' mei@example.com ', NOW)
  expect(await loadOtpCooldown(in_(14.5))).toEqual({ seconds: 46, email: 'mei@example.com' })
  await clearOtpCooldown()
  expect(await loadOtpCooldown(NOW)).toEqual({ seconds: 0, email: null })
})

test.each([
  ['the longest possible', { until: in_(120), email: 'no address' }, 120],
  ['too long, after the clock was set back', { until: in_(121), email: 'mei@example.com' }, 0],
  ['expired', { until: NOW, email: 'mei@example.com' }, 0],
  ['without a valid time', { until: 'soon' }, 0],
  ['no record', 'null', 0],
  ['invalid JSON', '{until', 0],
])('a stored cooldown: %s', async (_name, record, seconds) => {
  const text = typeof record === 'string' ? record : JSON.stringify(record)
  await storage.setItem(OTP_COOLDOWN_KEY, text)
  expect(await loadOtpCooldown(NOW)).toEqual({ seconds, email: null })
  expect(await stored()).toBe(seconds ? text : null)
})

test('failing storage counts as empty', async () => {
  const fail = async () => {
    throw new Error('disk full')
  }
  const broken = { getItem: fail, setItem: fail, removeItem: fail }
  await saveOtpCooldown(60, 'mei@example.com', NOW, broken)
  await clearOtpCooldown(broken)
  expect(await loadOtpCooldown(NOW, broken)).toEqual({ seconds: 0, email: null })
})
