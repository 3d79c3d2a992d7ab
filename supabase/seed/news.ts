/*
 * Writes announcements and mika's trade notices, then corrects the times of the notifications in
 * the table. dateNotifications belongs at the end of the seeding, because it looks up events in
 * the tables of posts, deals, listings and others, and changes just the notifications that exist
 * by then. The trade notices have types it doesn't redate, so they keep the times given here, but
 * it does decide which of them count as read.
 */
import type { Queries } from '../../dev/backend/database'

import type { Album } from './album'
import { idOfDirect, idOfGroup } from './chats'
import { idOfOrder } from './groupOrders'
import { idOfAuction } from './market'
import { idOfMember } from './members'
import { postOf } from './posts'
import { daysAgo, hoursAgo, idOf, insertRows } from './rows'

/**
 * Both age and expires are in days from now, one back and one ahead: the first entry appeared 1.5
 * days ago and runs for six more. The other names, apart from photo, are column names.
 */
const ANNOUNCEMENTS = [
  {
    title: '活動「夜間出動」開始投票',
    body: '天黑以後的模型們都到齊了。每人五票，投給你心中最會發光的那張，結果公布前都可以改票。',
    photo: 'mecha-gold-city',
    link_type: 'post',
    link_value: postOf('tandrelix', '夜間出動').id,
    pinned: true,
    age: 1.5,
    expires: 6,
  },
  {
    title: '團購現在可以看到變更紀錄',
    body: '團主改了收單時間或說明，參加的人都能在團購頁看到。謝謝大家的建議。',
    photo: null,
    link_type: 'group_order',
    link_value: idOfOrder('night'),
    pinned: false,
    age: 12,
    expires: 20,
  },
]

/** Announcements to all members. */
export async function seedAnnouncements(tx: Queries, album: Album): Promise<void> {
  // Takes out the three fields that aren't columns and spreads the rest into the row. A null photo
  // stays null without asking the album. The id comes from the position, so reordering the list
  // changes the ids.
  await insertRows(
    tx,
    'public.announcements',
    ANNOUNCEMENTS.map(({ age, expires, photo, ...texts }, i) => ({
      id: idOf('announcement', i),
      ...texts,
      image_url: photo && album.addPublic(photo),
      expires_at: daysAgo(-expires),
      created_at: daysAgo(age),
    })),
  )
}

/**
 * Notifications for mika about trades and chats. The seed inserts those rows directly, without the
 * database functions that send the notifications.
 */
export async function seedTradeNotices(tx: Queries): Promise<void> {
  // These helpers make parts of a payload, which the entries below merge by spreading.
  const auction = (key: string) => ({ auction_id: idOfAuction(key) })
  const actor = (name: string) => ({ actor_id: idOfMember(name) })
  const group = { conversation_id: idOfGroup('taipei'), group_name: '台北擺拍小隊' }
  const kaiju = { conversation_id: idOfGroup('kaiju') }
  // Hours ago, type and payload. Auction entries leave out the amount, which is filled in from the
  // auctions afterwards.
  const notices: [number, string, object][] = [
    [0.8, 'auction_outbid', auction('dragon')],
    [2, 'message', { conversation_id: idOfDirect(['mika', 'pei']) }],
    [3, 'group_order_join', { group_order_id: idOfOrder('tools'), qty: 3, ...actor('kit') }],
    [5, 'auction_bid', { ...auction('shop'), ...actor('yuna') }],
    [7, 'group_join_request', { ...group, ...actor('oscar') }],
    [16, 'group_join_request', { ...group, ...actor('rex') }],
    [20, 'group_invite', { group_name: 'One picture, one sentence', ...actor('sable') }],
    [19, 'auction_won', auction('lamp')],
    [26, 'system', { message: '例行維護已完成，謝謝大家的耐心。' }],
    [46, 'auction_ended', auction('umbrellas')],
    [70, 'group_join_rejected', { group_name: '深夜修模同好會' }],
    [95, 'group_join_approved', { ...kaiju, group_name: '怪獸防衛（投降）隊' }],
    [432, 'group_order_closed', { group_order_id: idOfOrder('kaiju') }],
  ]
  // Starts everything as unread; dateNotifications later marks what is older than 14 hours. Of
  // this list the entries up to 7 hours stay unread, and the one of 16 becomes read.
  await insertRows(
    tx,
    'public.notifications',
    notices.map(([age, type, payload]) => ({
      user_id: idOfMember('mika'),
      type,
      payload,
      is_read: false,
      created_at: hoursAgo(age),
    })),
  )
  // Adds the auction's current price to the payload, so the auctions must be in the table already.
  // The other keys of the payload are kept.
  await tx.query(
    `update public.notifications n set payload = payload || jsonb_build_object('amount', (
       select current_price from public.auctions where id = (n.payload ->> 'auction_id')::uuid
     )) where type like 'auction%'`,
  )
}

/**
 * The triggers created all notifications at the moment of seeding. This gives each one the time of
 * its event, and leaves only the newest unread.
 */
export async function dateNotifications(tx: Queries): Promise<void> {
  // Pairs a type with a query for the time of its event, where n is the notification being
  // updated. A query may answer one row at most, hence max() for comments: one member can write
  // the same text twice under a post.
  const moments: [string, string][] = [
    [
      'like',
      `select created_at from public.post_likes
       where post_id = (n.payload ->> 'post_id')::uuid and user_id = (n.payload ->> 'actor_id')::uuid`,
    ],
    [
      'comment',
      `select max(created_at) from public.comments
       where post_id = (n.payload ->> 'post_id')::uuid
         and author_id = (n.payload ->> 'actor_id')::uuid
         and private.preview(body) = n.payload ->> 'preview'`,
    ],
    [
      'follow',
      `select created_at from public.follows
       where follower_id = (n.payload ->> 'actor_id')::uuid and followee_id = n.user_id`,
    ],
    ['new_post', `select created_at from public.posts where id = (n.payload ->> 'post_id')::uuid`],
    ['mention', `select created_at from public.posts where id = (n.payload ->> 'post_id')::uuid`],
    [
      'wishlist_match',
      `select created_at from public.listings where id = (n.payload ->> 'listing_id')::uuid`,
    ],
    [
      'badge_earned',
      `select earned_at from public.user_badges b join public.badge_definitions on code = badge_code
       where b.user_id = n.user_id
         and name || coalesce('・' || tier_label, '') = n.payload ->> 'name'`,
    ],
    ['deal', `select updated_at from public.deals where id = (n.payload ->> 'deal_id')::uuid`],
    [
      'announcement',
      `select created_at from public.announcements
       where id = (n.payload ->> 'announcement_id')::uuid`,
    ],
  ]
  for (const [type, moment] of moments) {
    // The query is fixed text from the list above and becomes part of the statement, while the
    // type is passed as a value. If no event is found, coalesce keeps the present time.
    await tx.query(
      `update public.notifications n set created_at = coalesce((${moment}), n.created_at)
       where type = $1`,
      [type],
    )
  }
  // These two types have no event query above, so the id spreads them over the last 40 hours: id
  // 83 gives 83 % 40 = 3 hours ago.
  await tx.query(
    `update public.notifications set created_at = now() - id % 40 * interval '1 hour'
     where type in ('contest_update', 'contest_sanction')`,
  )
  // Has to follow the updates above, since it judges by the corrected times. Before them, fresh
  // rows from the triggers would look new.
  await tx.query('update public.notifications set is_read = true where created_at < $1', [
    hoursAgo(14),
  ])
}
