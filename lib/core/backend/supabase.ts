import { createClient } from '@supabase/supabase-js'
import { AppState } from 'react-native'

import type { Database } from '@/lib/core/backend/database.types'
import { fetchInTime } from '@/lib/core/backend/requests'
import { rememberedStorage } from '@/lib/core/session/rememberedStorage'
import { secureStorage } from '@/lib/core/session/secureStorage'
import { useSessionStore } from '@/lib/core/session/session'
import { settings } from '@/lib/core/settings'

const GUEST = `Bearer ${settings.supabaseAnonKey}`

/**
 * While a member's token can't be refreshed, the client would ask as a guest: the member would read
 * what guests may see, and be refused what they may do. That is a line that failed.
 */
const fetchAsMember: typeof fetchInTime = async (input, init) => {
  const isGuest = new Headers(init?.headers).get('Authorization') === GUEST
  const isSigningIn = String(input).includes('/auth/v1/')
  if (isGuest && !isSigningIn && useSessionStore.getState().session) {
    throw new TypeError('Network request failed')
  }
  return fetchInTime(input, init)
}

/** The one signed-in client: it keeps the member's session and refreshes it. */
export const supabase = createClient<Database>(settings.supabaseUrl, settings.supabaseAnonKey, {
  auth: {
    // The client reads its session for every request, and the key store takes its time.
    storage: rememberedStorage(secureStorage),
    persistSession: true,
    autoRefreshToken: true,
    detectSessionInUrl: false,
    flowType: 'pkce',
  },
  global: { fetch: fetchAsMember },
})

// Timers stand still in the background, so tokens are refreshed in the foreground only.
AppState.addEventListener('change', (state) => {
  if (state === 'active') void supabase.auth.startAutoRefresh()
  else void supabase.auth.stopAutoRefresh()
})
