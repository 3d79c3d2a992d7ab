import type { Href } from 'expo-router'

/** The data of a notification. Fields of an unexpected type are ignored. */
export type NotificationPayloadRecord = Readonly<Record<string, unknown>>

export const NOTIFICATION_TYPES = [
  'like',
  'comment',
  'new_post',
  'mention',
  'group_order_join',
  'group_order_closed',
  'auction_bid',
  'auction_outbid',
  'auction_won',
  'auction_ended',
  'wishlist_match',
  'follow',
  'deal',
  'message',
  'group_invite',
  'group_join_request',
  'group_join_approved',
  'group_join_rejected',
  'badge_earned',
  'announcement',
  'system',
  'contest_sanction',
  'contest_update',
] as const
export type NotificationType = (typeof NOTIFICATION_TYPES)[number]

/** The contest events that lead to the results page. */
const CONTEST_RESULT_EVENTS: ReadonlySet<unknown> = new Set([
  'published',
  'awarded',
  'result_corrected',
])

/** Notifications on the official tab; all others are on the general one. */
export const OFFICIAL_NOTIFICATION_TYPES: readonly string[] = [
  'announcement',
  'badge_earned',
  'system',
  'contest_sanction',
] satisfies NotificationType[]

export type NotificationCategory = 'official' | 'general'

export type NotificationRoute = Extract<Href, object>

type RouteBuilder = (payload: NotificationPayloadRecord) => NotificationRoute | null

const detail =
  (pathname: string, field: string): RouteBuilder =>
  ({ [field]: id }) =>
    typeof id === 'string' ? ({ pathname, params: { id } } as NotificationRoute) : null

const page =
  (pathname: string): RouteBuilder =>
  () =>
    ({ pathname }) as NotificationRoute

const post = detail('/post/[id]', 'post_id')
const groupOrder = detail('/group-orders/[id]', 'group_order_id')
const auction = detail('/auctions/[id]', 'auction_id')
const chatRoom = detail('/messages/[id]', 'conversation_id')
const wishedItem = detail('/item/[id]', 'catalog_item_id')
const wishedListing = detail('/listings/[id]', 'listing_id')
const contest = detail('/contests/[id]', 'contest_id')
const contestResults = detail('/contests/[id]/results', 'contest_id')

const ROUTE_BUILDERS: Record<NotificationType, RouteBuilder> = {
  like: post,
  comment: post,
  new_post: post,
  mention: post,
  group_order_join: groupOrder,
  group_order_closed: groupOrder,
  auction_bid: auction,
  auction_outbid: auction,
  auction_won: auction,
  auction_ended: auction,
  wishlist_match: (payload) => wishedItem(payload) ?? wishedListing(payload),
  follow: detail('/user/[id]', 'actor_id'),
  deal: detail('/deals/[id]', 'deal_id'),
  message: chatRoom,
  group_invite: page('/groups/invites'),
  group_join_request: detail('/groups/[id]', 'conversation_id'),
  group_join_approved: chatRoom,
  group_join_rejected: page('/groups/explore'),
  badge_earned: page('/profile/badges'),
  announcement: detail('/announcement/[id]', 'announcement_id'),
  system: () => null,
  contest_sanction: detail('/contests/notice/[id]', 'notice_id'),
  contest_update: (payload) =>
    (CONTEST_RESULT_EVENTS.has(payload.event) ? contestResults : contest)(payload),
}

export const isKnownType = (type: string): type is NotificationType =>
  Object.hasOwn(ROUTE_BUILDERS, type)

/** The screen that shows what a notification is about; null when it has none. */
export function notificationRoute(
  type: string,
  payload?: NotificationPayloadRecord | null,
): NotificationRoute | null {
  return isKnownType(type) ? ROUTE_BUILDERS[type](payload ?? {}) : null
}

export function notificationCategory(type: string): NotificationCategory {
  return OFFICIAL_NOTIFICATION_TYPES.includes(type) ? 'official' : 'general'
}

/** The official types as a list for a PostgREST filter. */
export const officialTypesPostgrestList = () => `(${OFFICIAL_NOTIFICATION_TYPES.join(',')})`

export type NotificationTypeFilter =
  | { kind: 'in'; types: readonly string[] }
  | { kind: 'not_in'; types: readonly string[]; pgList: string }

/** Which types a tab of the notifications screen reads. */
export function notificationTypeFilter(tab: NotificationCategory): NotificationTypeFilter {
  const types = OFFICIAL_NOTIFICATION_TYPES
  return tab === 'official'
    ? { kind: 'in', types }
    : { kind: 'not_in', types, pgList: officialTypesPostgrestList() }
}

/** Where a tapped notification without a screen of its own leads. */
export function notificationsFallbackRoute(type: string): NotificationRoute {
  const tab = notificationCategory(type)
  return tab === 'official'
    ? { pathname: '/notifications', params: { tab } }
    : { pathname: '/notifications' }
}

export function tabFromParam(param: string | string[] | undefined): NotificationCategory {
  const wanted = Array.isArray(param) ? param[0] : param
  return wanted === 'official' ? 'official' : 'general'
}
