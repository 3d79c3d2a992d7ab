import { createClient, type Session } from '@supabase/supabase-js'
import type { Browser } from 'playwright-core'

import { settings } from '../lib/core/settings'
import { mailedCode, openApp } from './app'

/** Signs in a member of the demo community without going through the screens. */
export async function signIn(name: string): Promise<Session> {
  const email = `${name}@tandrelix.example`
  const { auth } = createClient(process.env.BACKEND_URL!, settings.supabaseAnonKey, {
    auth: { persistSession: false, autoRefreshToken: false },
  })
  await auth.signInWithOtp({ email, options: { captchaToken: 'preview-captcha-test' } })
  const { data, error } = await auth.verifyOtp({
    email,
    token: await mailedCode(email),
    type: 'email',
  })
  if (error) throw error
  return data.session!
}

/** The app on a phone that already holds the member's session. */
export async function openAppAs(
  session: Session,
  path = '/',
  options: Parameters<Browser['newContext']>[0] = {},
) {
  const { origin } = new URL(process.env.APP_URL!)
  const stored = { name: 'secure:sb-127-auth-token', value: JSON.stringify(session) }
  return openApp(path, {
    storageState: { cookies: [], origins: [{ origin, localStorage: [stored] }] },
    ...options,
  })
}
