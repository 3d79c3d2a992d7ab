import type { Session } from '@supabase/supabase-js'

import { isNoRow } from '@/lib/core/backend/refusals'
import { supabase } from '@/lib/core/backend/supabase'
import type { ProfileRecord } from '@/lib/core/session/session'
import { isAalRequiredError, rawErrorMessage } from '@/lib/core/texts/errors'

const RETRY_WAITS_MS = [400, 800]

const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

export async function readOwnProfile() {
  const answer = await supabase.rpc('get_my_profile').single<ProfileRecord>()
  // Neither data nor an error: the response was cut off, so the profile may well exist.
  if (!answer.data && !answer.error) throw new TypeError('Network request failed')
  return answer
}

/** The signed-in member's profile; null while they have none. */
export async function fetchOwnProfile(): Promise<ProfileRecord | null> {
  for (let tries = 0; ; tries++) {
    const { data, error, status } = await readOwnProfile()
    if (!error) return data
    if (isNoRow(error)) return null
    if (isAalRequiredError(error)) throw error
    console.warn('[bootstrap] profile 載入失敗（非查無）:', error.code, error.message)
    const pause = RETRY_WAITS_MS[tries]
    // `isTransientError` needs the status.
    if (pause === undefined)
      throw Object.assign(new Error(rawErrorMessage(error)), error, { status })
    await wait(pause)
  }
}

/** Whether the member still has to pass the second factor in this session. */
export async function isSecondFactorDue(session: Session | null): Promise<boolean> {
  if (!session) return false
  const { data, error } = await supabase.auth.mfa.getAuthenticatorAssuranceLevel()
  if (error) throw error
  return data.currentLevel === 'aal1' && data.nextLevel === 'aal2'
}
