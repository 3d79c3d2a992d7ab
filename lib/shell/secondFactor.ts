import type { PostgrestError } from '@supabase/supabase-js'

import { isNoRow } from '@/lib/core/backend/refusals'
import { supabase } from '@/lib/core/backend/supabase'
import { isTransientError } from '@/lib/core/backend/transient'
import { sameAuthSession } from '@/lib/core/session/authSession'
import { useSessionStore } from '@/lib/core/session/session'
import { UserFacingError } from '@/lib/core/texts/errors'
import { i18n } from '@/lib/core/texts/i18n'

import { readOwnProfile } from '@/lib/shell/ownProfile'

/**
 * Loads the member's profile and lets them into the app. Returns the error if that fails. A member
 * without a profile continues with onboarding.
 */
async function enter(): Promise<PostgrestError | null> {
  const { data: auth } = await supabase.auth.getSession()
  const { data: profile, error } = await readOwnProfile()
  if (error && !isNoRow(error)) return error
  const { session, setAuth } = useSessionStore.getState()
  // The member may have signed out meanwhile.
  if (sameAuthSession(session, auth.session)) setAuth(auth.session, profile, false)
  return null
}

/** Lets in a member whose code was accepted; false when the profile could not be loaded. */
export async function enterAppSafely(): Promise<boolean> {
  try {
    const error = await enter()
    if (!error) return true
    console.error('[mfa-challenge] 過關後 profile 載入失敗:', error.code, error.message)
  } catch (error) {
    console.error('[mfa-challenge] 過關後 profile 載入例外:', error)
  }
  return false
}

/**
 * Checks a code of the member's authenticator, and throws if it is refused. False if the code was
 * accepted, but the profile couldn't be loaded.
 */
export async function passSecondFactor(code: string): Promise<boolean> {
  const { data, error } = await supabase.auth.mfa.listFactors()
  if (error) throw error
  // `data.totp` would leave out unverified authenticators.
  const authenticators = data.all.filter((factor) => factor.factor_type === 'totp')
  const factor = authenticators.find(({ status }) => status === 'verified') ?? authenticators[0]
  if (!factor) {
    // Support may have removed the authenticator meanwhile.
    if (await enter()) throw new UserFacingError(i18n.t('auth:mfa.noFactor'))
    return true
  }
  const check = await supabase.auth.mfa.challengeAndVerify({
    factorId: factor.id,
    code: code.trim(),
  })
  if (check.error) throw check.error
  return enterAppSafely()
}

/**
 * Whether the session from the first factor still exists; false if it can't be read. A token that
 * can't be refreshed for now is no reason to sign in again.
 */
export async function hasSession(): Promise<boolean> {
  try {
    const { data, error } = await supabase.auth.getSession()
    return data.session !== null || isTransientError(error)
  } catch {
    return false
  }
}
