import {
  NOTIFICATION_TYPES,
  notificationCategory,
  notificationRoute,
  notificationsFallbackRoute,
  notificationTypeFilter,
  tabFromParam,
} from '@/lib/account/notificationRoutes'

const CASES: [type: string, payload: Record<string, unknown>, address: string | null][] = [
  ['like', { post_id: 'p', actor_id: 'a' }, '/post/p'],
  ['comment', { post_id: 'p' }, '/post/p'],
  ['new_post', { post_id: 'p' }, '/post/p'],
  ['mention', { post_id: 'p' }, '/post/p'],
  ['group_order_join', { group_order_id: 'g' }, '/group-orders/g'],
  ['group_order_closed', { group_order_id: 'g' }, '/group-orders/g'],
  ['auction_bid', { auction_id: 'a' }, '/auctions/a'],
  ['auction_outbid', { auction_id: 'a' }, '/auctions/a'],
  ['auction_won', { auction_id: 'a' }, '/auctions/a'],
  ['auction_ended', { auction_id: 'a' }, '/auctions/a'],
  ['wishlist_match', { catalog_item_id: 'i', listing_id: 'l' }, '/item/i'],
  ['wishlist_match', { listing_id: 'l' }, '/listings/l'],
  ['follow', { actor_id: 'a' }, '/user/a'],
  ['deal', { deal_id: 'd' }, '/deals/d'],
  ['message', { conversation_id: 'c' }, '/messages/c'],
  ['group_invite', {}, '/groups/invites'],
  ['group_join_request', { conversation_id: 'c' }, '/groups/c'],
  ['group_join_approved', { conversation_id: 'c' }, '/messages/c'],
  ['group_join_rejected', {}, '/groups/explore'],
  ['badge_earned', {}, '/profile/badges'],
  ['announcement', { announcement_id: 'n' }, '/announcement/n'],
  ['system', {}, null],
  ['contest_sanction', { notice_id: 'n' }, '/contests/notice/n'],
  ['contest_update', { contest_id: 'c', event: 'voting_opened' }, '/contests/c'],
  ['contest_update', { contest_id: 'c', event: 'awarded' }, '/contests/c/results'],
  ['contest_update', { event: 'awarded' }, null],
  ['chat', { conversation_id: 'c' }, null],
  ['constructor', {}, null],
  ['like', { post_id: 7 }, null],
]

test.each(CASES)('%s %j opens %s', (type, payload, address) => {
  const route = notificationRoute(type, payload)
  const { id = '' } = (route?.params ?? {}) as { id?: string }
  expect(route && String(route.pathname).replace('[id]', id)).toBe(address)
})

test('every type is tested, and none needs a payload', () => {
  const covered = new Set(CASES.map(([type]) => type))
  expect(NOTIFICATION_TYPES.filter((type) => !covered.has(type))).toEqual([])
  expect(NOTIFICATION_TYPES.map((type) => notificationRoute(type)?.pathname)).toContain(
    '/groups/invites',
  )
})

test('official notifications have a tab of their own', () => {
  const pgList = '(announcement,badge_earned,system,contest_sanction)'
  expect(notificationTypeFilter('general')).toMatchObject({ kind: 'not_in', pgList })
  expect(notificationTypeFilter('official')).toMatchObject({ kind: 'in' })
  expect(notificationCategory('contest_update')).toBe('general')
  expect(notificationsFallbackRoute('system')).toEqual({
    pathname: '/notifications',
    params: { tab: 'official' },
  })
  expect(notificationsFallbackRoute('like')).toEqual({ pathname: '/notifications' })
  expect([undefined, 'official', ['official', 'x'], ['x'], 'OFFICIAL'].map(tabFromParam)).toEqual([
    'general',
    'official',
    'official',
    'general',
    'general',
  ])
})
