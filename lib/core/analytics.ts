import type PostHog from 'posthog-react-native'

import { settings } from '@/lib/core/settings'
import { reportBackgroundFailure } from '@/lib/core/texts/errors'

export const AnalyticsEvents = {
  signupCompleted: 'signup_completed',
  postCreated: 'post_created',
  listingCreated: 'listing_created',
  groupOrderCreated: 'group_order_created',
  listingViewed: 'listing_viewed',
  dealInquiryStarted: 'deal_inquiry_started',
  dealCompleted: 'deal_completed',
  searchPerformed: 'search_performed',
  followToggled: 'follow_toggled',
  sharePressed: 'share_pressed',
  discoveryGuideShown: 'discovery_guide_shown',
  categoryChipPressed: 'category_chip_pressed',
  categoryFilterDisplayed: 'category_filter_displayed',
  marketEntryPressed: 'market_entry_pressed',
  marketHubDisplayed: 'market_hub_displayed',
  crossPostSheetShown: 'cross_post_sheet_shown',
  crossPostAfterPublishChanged: 'cross_post_after_publish_changed',
  crossPostPressed: 'cross_post_pressed',
  crossPostSheetDismissed: 'cross_post_sheet_dismissed',
} as const

export type AnalyticsEvent = (typeof AnalyticsEvents)[keyof typeof AnalyticsEvents]
export type AnalyticsProperties = Record<string, string | number | boolean | null>
type SentProperties = Record<string, AnalyticsProperties[string] | AnalyticsProperties>

let client: PostHog | undefined
let starting: Promise<'ready' | 'failed'> | undefined
let consent = false
let waitingUserId: string | undefined
let queue: { event: AnalyticsEvent; properties: SentProperties }[] = []

/** Whether events have to be queued: only while the client starts, and only with consent. */
const isHolding = () => !client && !!starting && consent

function forgetWaiting(): void {
  waitingUserId = undefined
  queue = []
}

/** Calls the client, if it has started. Ignores failures: analytics never disturb the app. */
function withClient(action: (client: PostHog) => unknown): void {
  if (!client) return
  try {
    Promise.resolve(action(client)).catch(() => {})
  } catch {
    // Ignored, like a rejected promise.
  }
}

function createClient(): PostHog {
  // eslint-disable-next-line @typescript-eslint/no-require-imports -- loaded on the first start, so that the app opens sooner
  const { PostHog } = require('posthog-react-native') as typeof import('posthog-react-native')
  return new PostHog(settings.postHogKey, {
    host: settings.postHogHost,
    captureAppLifecycleEvents: true,
    disableGeoip: true,
    defaultOptIn: false,
    // These would send the device's data without waiting for a consent.
    disableRemoteFeatureFlags: true,
    preloadFeatureFlags: false,
    disableSurveys: true,
  })
}

async function start(): Promise<'ready' | 'failed'> {
  // Lets the caller continue first, and the render that identifies a new member: an event sent
  // before that wouldn't be attributed to this member.
  await new Promise((resolve) => setTimeout(resolve))
  try {
    client = createClient()
    if (consent) {
      withClient((posthog) => posthog.optIn())
      if (waitingUserId) identifyUser(waitingUserId)
      for (const { event, properties } of queue) send(event, properties)
    } else {
      // The client remembers a consent from an earlier run of the app.
      withClient((posthog) => posthog.optOut())
    }
    forgetWaiting()
    return 'ready'
  } catch (error) {
    console.error('[analytics] init 失敗', error)
    reportBackgroundFailure(error, 'analytics init failed')
    return 'failed'
  } finally {
    starting = undefined
  }
}

/** Starts the client once; a build without a project key has nothing to start. */
export function initAnalytics(): Promise<'ready' | 'failed'> {
  if (client || !settings.postHogKey) return Promise.resolve('ready')
  return (starting ??= start())
}

export function setAnalyticsConsent(granted: boolean): void {
  consent = granted
  if (!granted) forgetWaiting()
  withClient((posthog) => (granted ? posthog.optIn() : posthog.optOut()))
}

/** Ties the events that follow to a member. */
export function identifyUser(userId: string): void {
  if (isHolding()) waitingUserId = userId
  else withClient((posthog) => posthog.identify(userId))
}

export function resetAnalytics(): void {
  forgetWaiting()
  withClient((posthog) => posthog.reset())
}

function send(event: AnalyticsEvent, properties: SentProperties): void {
  if (isHolding()) queue.push({ event, properties })
  else withClient((posthog) => posthog.capture(event, properties))
}

export function track(event: AnalyticsEvent, properties: AnalyticsProperties = {}): void {
  send(event, properties)
}

/** Tracks a sign-up. A member's `acquisition_source` is set only once and then kept. */
export function trackSignupCompleted(properties: AnalyticsProperties, source = 'unknown'): void {
  send(AnalyticsEvents.signupCompleted, {
    ...properties,
    source,
    $set_once: { acquisition_source: source },
  })
}
