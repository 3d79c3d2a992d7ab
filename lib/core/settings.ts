/**
 * The addresses, keys and ids that can differ between builds of the app. They come from
 * `EXPO_PUBLIC_…` variables (see `.env.example`). The defaults are for the backend that `npm start`
 * runs on the developer's machine.
 */
const LOCAL_BACKEND = 'http://127.0.0.1:54321'
const LOCAL_ANON_KEY =
  'eyJhbGciOiJIUzI1NiIsInR5cCI6IkpXVCJ9.eyJpc3MiOiJzdXBhYmFzZSIsInJlZiI6ImxvY2FsZGV2ZWxvcG1lbnRvbmx5Iiwicm9sZSI6ImFub24iLCJpYXQiOjE3MDAwMDAwMDAsImV4cCI6MjAxNTM2MDAwMH0.S5RZ28ZyAInHSiRRPAu10gr3wuZD7OLEVUWoCuauVg4'

const supabaseUrl = process.env.EXPO_PUBLIC_SUPABASE_URL || LOCAL_BACKEND

export const settings = {
  /** The backend's URL, and its public (anonymous) key. */
  supabaseUrl,
  supabaseAnonKey: process.env.EXPO_PUBLIC_SUPABASE_ANON_KEY || LOCAL_ANON_KEY,
  /** Where public pictures are read: `<base>/<bucket>/<path>`. */
  imageCdnBase: process.env.EXPO_PUBLIC_IMAGE_CDN_BASE || `${supabaseUrl}/storage/v1/object/public`,
  /** Product analytics; none without a key. */
  postHogKey: process.env.EXPO_PUBLIC_POSTHOG_KEY || '',
  postHogHost: process.env.EXPO_PUBLIC_POSTHOG_HOST || 'https://eu.i.posthog.com',
  /** Crash reports; none without an address. */
  sentryDsn: process.env.EXPO_PUBLIC_SENTRY_DSN || '',
  /** Id of the Expo project that push tokens are issued for. */
  pushProjectId: process.env.EXPO_PUBLIC_PUSH_PROJECT_ID || '',
  /** The default is hCaptcha's public key for tests. */
  hcaptchaSiteKey:
    process.env.EXPO_PUBLIC_HCAPTCHA_SITE_KEY || '10000000-ffff-ffff-ffff-000000000001',
  hcaptchaBaseUrl: process.env.EXPO_PUBLIC_HCAPTCHA_BASE_URL || 'https://hcaptcha.com',
  /** The product's web site: share links, and the legal documents below it. */
  webBaseUrl: process.env.EXPO_PUBLIC_WEB_BASE_URL || 'https://tandrelix.example',
  legalBaseUrl: process.env.EXPO_PUBLIC_LEGAL_BASE_URL || 'https://tandrelix.example/legal',
  supportEmail: process.env.EXPO_PUBLIC_SUPPORT_EMAIL || 'support@tandrelix.example',
  /** The account that a store reviewer signs in to with a password; none when empty. */
  demoReviewEmail: process.env.EXPO_PUBLIC_DEMO_REVIEW_EMAIL || '',
  /**
   * Member id of the news account, whose posts are mixed into the feeds. It must be the same as the
   * backend's setting `news_account_id`.
   */
  newsAccountId: process.env.EXPO_PUBLIC_NEWS_ACCOUNT_ID || '00000000-0000-4000-8000-000000000002',
  /**
   * A page that plays a short video; its parameter `v` is the video's id. If empty, the app shows a
   * picture instead.
   */
  shortPlayerUrl: process.env.EXPO_PUBLIC_SHORT_PLAYER_URL || '',
  /** The site of the 3D cabinet designer, which is at `/cabinet-sync-v1/`; empty hides it. */
  cabinetLabUrl: process.env.EXPO_PUBLIC_CABINET_LAB_URL || '',
  /** Ids of the members who see the diagnostics of that page. */
  cabinetDiagnosticsMembers: (process.env.EXPO_PUBLIC_CABINET_DIAGNOSTICS_MEMBERS || '')
    .toLowerCase()
    .split(','),
} as const
