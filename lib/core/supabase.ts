import { createClient } from '@supabase/supabase-js'
import { AppState } from 'react-native'

import type { Database } from '@/lib/core/database.types'
import { rememberedStorage } from '@/lib/core/rememberedStorage'
import { fetchInTime } from '@/lib/core/requests'
import { secureStorage } from '@/lib/core/secureStorage'
import { settings } from '@/lib/core/settings'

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
  global: { fetch: fetchInTime },
})

// Timers stand still in the background, so tokens are refreshed in the foreground only.
AppState.addEventListener('change', (state) => {
  if (state === 'active') void supabase.auth.startAutoRefresh()
  else void supabase.auth.stopAutoRefresh()
})
