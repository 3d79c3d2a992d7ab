import AsyncStorage from '@react-native-async-storage/async-storage'

export const OTP_COOLDOWN_KEY = 'otp-resend-cooldown-v2'
/** Its form from before the address was kept. */
const EARLIER_KEY = 'otp-resend-cooldown-until-v1'
export const MAX_COOLDOWN_S = 120

type Storage = Pick<typeof AsyncStorage, 'getItem' | 'setItem' | 'removeItem'>

export interface OtpCooldown {
  seconds: number
  /** Where the last code went. */
  email: string | null
}

const NO_COOLDOWN: OtpCooldown = { seconds: 0, email: null }

/** Remembers, across restarts, how long no other code may be asked for. Never fails. */
export async function saveOtpCooldown(
  seconds: number,
  email: string,
  now = Date.now(),
  storage: Storage = AsyncStorage,
): Promise<void> {
  if (!(seconds > 0)) return
  const record = { until: Math.round(now + seconds * 1000), email: email.trim() || null }
  await storage.setItem(OTP_COOLDOWN_KEY, JSON.stringify(record)).catch(() => {})
}

function parse(text: string): { until?: unknown; email?: unknown } {
  try {
    return Object(JSON.parse(text))
  } catch {
    return {}
  }
}

/** What is left of the wait. Never fails; a record that has run out is removed. */
export async function loadOtpCooldown(
  now = Date.now(),
  storage: Storage = AsyncStorage,
): Promise<OtpCooldown> {
  const stored = await storage.getItem(OTP_COOLDOWN_KEY).catch(() => null)
  if (!stored) return NO_COOLDOWN
  const { until, email } = parse(stored)
  const seconds = typeof until === 'number' ? Math.ceil((until - now) / 1000) : 0
  if (seconds > 0 && seconds <= MAX_COOLDOWN_S) {
    return { seconds, email: typeof email === 'string' && email.includes('@') ? email : null }
  }
  await clearOtpCooldown(storage)
  return NO_COOLDOWN
}

export async function clearOtpCooldown(storage: Storage = AsyncStorage): Promise<void> {
  try {
    await storage.removeItem(OTP_COOLDOWN_KEY)
    await storage.removeItem(EARLIER_KEY)
  } catch {
    // It runs out by itself.
  }
}
