import AsyncStorage from '@react-native-async-storage/async-storage'

export const OTP_COOLDOWN_KEY = 'otp-resend-cooldown-v2'
/** The key of an older format, without the e-mail address. */
const EARLIER_KEY = 'otp-resend-cooldown-until-v1'
export const MAX_COOLDOWN_S = 120

type Storage = Pick<typeof AsyncStorage, 'getItem' | 'setItem' | 'removeItem'>

export interface OtpCooldown {
  seconds: number
  /** The address that the last code was sent to. */
  email: string | null
}

const NO_COOLDOWN: OtpCooldown = { seconds: 0, email: null }

/** Stores when the next code can be requested, to continue after a restart. Never throws. */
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

/** Returns the remaining cooldown, and removes an expired record. Never throws. */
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
    // The cooldown expires by itself.
  }
}
