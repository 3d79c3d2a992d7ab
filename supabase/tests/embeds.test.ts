/**
 * @jest-environment <rootDir>/dev/testing/backendEnvironment.js
 */
import { START_TIMEOUT, startBackend, type TestBackend } from '@/dev/testing/backend'

import { operator, outcome } from './members'

/**
 * The related tables that screens embed in their selects. Such a select fails if a constraint is
 * renamed, or if two tables get a second relationship.
 */
const EMBEDS: Record<string, string[]> = {
  auction_bids: ['auctions', 'profiles!auction_bids_bidder_id_fkey'],
  auctions: ['catalog_items', 'auction_images', 'profiles!auctions_seller_id_fkey'],
  blocked_users: ['profiles!blocked_users_blocked_id_fkey'],
  chat_messages: [
    'listings!chat_messages_listing_id_fkey',
    'posts!chat_messages_post_id_fkey',
    'profiles!chat_messages_sender_id_fkey',
    'wanted_posts!chat_messages_wanted_id_fkey',
    'reply_to_id',
  ],
  collection_items: ['catalog_items', 'collection_item_private'],
  comments: ['profiles!comments_author_id_fkey'],
  conversation_join_requests: ['profiles!conversation_join_requests_user_id_fkey'],
  conversation_members: ['profiles!conversation_members_user_id_fkey'],
  conversation_pins: ['chat_messages!conversation_pins_message_id_fkey'],
  conversations: ['conversation_members'],
  deals: ['listings', 'profiles!deals_buyer_id_fkey', 'profiles!deals_seller_id_fkey'],
  following_posts: [
    'post_images',
    'post_videos',
    'post_catalog_tags',
    'profiles!posts_author_id_fkey',
  ],
  follows: ['profiles!followee_id'],
  group_order_events: ['profiles!group_order_events_actor_id_fkey'],
  group_order_invitees: ['profiles!group_order_invitees_user_id_fkey'],
  group_order_items: ['group_order_images', 'catalog_items'],
  group_order_join_items: ['group_order_items'],
  group_order_join_revisions: ['profiles!group_order_join_revisions_joiner_id_fkey'],
  group_order_joins: [
    'group_orders',
    'group_order_join_items',
    'profiles!group_order_joins_joiner_id_fkey',
  ],
  group_orders: [
    'group_order_items',
    'group_order_images',
    'profiles!group_orders_organizer_id_fkey',
  ],
  listings: [
    'catalog_items',
    'listing_groups',
    'listing_images',
    'profiles!listings_seller_id_fkey',
  ],
  post_catalog_tags: ['catalog_items', 'posts'],
  post_likes: ['profiles!post_likes_user_id_fkey'],
  post_shelf_items: ['posts'],
  posts: ['post_images', 'post_videos', 'post_catalog_tags', 'profiles!posts_author_id_fkey'],
  reviews: ['profiles!reviews_reviewer_id_fkey'],
  saved_posts: ['posts'],
  user_badges: ['badge_definitions'],
  user_titles: ['title_definitions'],
  wanted_posts: ['catalog_items', 'profiles!wanted_posts_requester_id_fkey'],
}

let backend: TestBackend
beforeAll(async () => {
  backend = await startBackend()
}, START_TIMEOUT)
afterAll(() => backend.close())

test('every embedded table is found by exactly one relationship', async () => {
  const failures: string[] = []
  for (const [table, embeds] of Object.entries(EMBEDS)) {
    for (const embed of embeds) {
      const answer = await outcome(operator(backend).from(table).select(`${embed}(*)`).limit(1))
      if (answer !== 'ok') failures.push(`${table} → ${embed}: ${answer}`)
    }
  }
  expect(failures).toEqual([])
})
