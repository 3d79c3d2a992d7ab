/*
 * Seeds group orders and what hangs on them: organizers, items, images, joins, invitations, views,
 * a change log and reviews. Everything is derived from `GROUP_ORDERS`, and the helpers below turn
 * its keys, names and positions into ids, so rows can refer to each other without queries. Orders
 * are written first, then items, then joins, and the totals are counted once the joins are in
 * place.
 */
import type { Queries } from '../../dev/backend/database'

import type { Album } from './album'
import { idOfProduct } from './catalog'
import { idOfGroup } from './chats'
import { reviewsOf } from './market'
import { idOfMember } from './members'
import { daysAgo, idOf, insertRows } from './rows'
import { GROUP_ORDERS, ORGANIZERS, type GroupOrderText } from './texts/groupOrders'

export const idOfOrder = (key: string): string => idOf('group order', key)
/**
 * An item is known by its position in the order. The quantities in `joins` and `changes` use the
 * same positions, so reordering the items means reordering those lists too.
 */
const idOfItem = ({ key }: GroupOrderText, i: number) => idOf('group order item', `${key} ${i}`)
/**
 * Without a start value, `reduce` throws on an empty list, so each list of quantities needs at
 * least one number.
 */
const sum = (counts: number[]) => counts.reduce((all, count) => all + count)
const idOfJoin = ({ key }: GroupOrderText, who: string) => idOf('join', `${key} ${who}`)

export async function seedGroupOrders(tx: Queries, album: Album): Promise<void> {
  await insertRows(
    tx,
    'public.group_order_organizers',
    ORGANIZERS.map((name) => ({ user_id: idOfMember(name), created_at: daysAgo(100) })),
  )
  await insertRows(tx, 'public.group_orders', GROUP_ORDERS.map(orderRow))
  await seedItems(tx, album)
  await seedJoins(tx)
  await seedChanges(tx)
  // The buyer is worked into each review id again, so that reviews from several buyers of one
  // order stay distinct.
  await insertRows(
    tx,
    'public.reviews',
    GROUP_ORDERS.flatMap((order) =>
      Object.keys(order.joins).flatMap((buyer) =>
        reviewsOf({ group_order_id: idOfOrder(order.key) }, order.organizer, buyer, 3, {
          ofSeller: order.ofSeller?.[buyer],
          ofBuyer: order.ofBuyer?.[buyer],
        }).map((review) => ({ ...review, id: idOf('review', `${review.id} ${buyer}`) })),
      ),
    ),
  )
}

function orderRow(order: GroupOrderText) {
  // A group takes precedence: an order with both a group and invited people is visible to the
  // group.
  const visibility = order.group ? 'group' : order.invited ? 'private' : 'public'
  // `closes` counts days from now, so it is negated for `daysAgo`: 3 closes in three days, and -2
  // closed two days ago. The order shows its cheapest item as `unit_price`, so items at 300 and
  // 450 give 300.
  return {
    id: idOfOrder(order.key),
    organizer_id: idOfMember(order.organizer),
    title: order.title,
    description: order.text,
    unit_price: Math.min(...order.items.map(({ price }) => price)),
    payment_methods: ['bank_transfer', 'seven_eleven_pay'],
    payment_note: '匯款後請在備註留暱稱。',
    max_qty: order.limit ?? null,
    close_at: daysAgo(-order.closes),
    expected_delivery: order.delivery,
    status: order.status ?? 'open',
    visibility,
    group_id: order.group ? idOfGroup(order.group) : null,
    joiner_count: 0,
    total_qty: 0,
    closed_at: order.status === 'closed' ? daysAgo(-order.closes) : null,
    restrict_untrusted: false,
    featured_until: order.isSponsored ? daysAgo(-20) : null,
    featured_weight: order.isSponsored ? 3 : 0,
    created_at: daysAgo(order.opened),
    updated_at: daysAgo(order.opened),
  }
}

async function seedItems(tx: Queries, album: Album) {
  // Position and id are fixed here once, because the item rows and their images both need them.
  const items = GROUP_ORDERS.flatMap((order) =>
    order.items.map((item, i) => ({ order, item, i, id: idOfItem(order, i) })),
  )
  await insertRows(
    tx,
    'public.group_order_items',
    items.map(({ order, item, i, id }) => ({
      id,
      group_order_id: idOfOrder(order.key),
      sort_order: i,
      title: item.title,
      unit_price: item.price,
      max_qty: item.limit ?? null,
      per_person_limit: item.perPerson ?? null,
      taken_qty: 0,
      catalog_item_id: item.product ? idOfProduct(item.product) : null,
    })),
  )
  const image = (order: GroupOrderText, item_id: string | null, photo: string, place: number) => ({
    id: idOf('group order image', `${order.key} ${place}`),
    group_order_id: idOfOrder(order.key),
    item_id,
    storage_path: album.add('group-order-images', order.organizer, photo).path,
    sort_order: place,
  })
  // Item photos take the places from 0, and overview photos continue after them: with 3 items the
  // first overview photo gets place 3. Image ids contain the place, so the two ranges must not
  // overlap. Overview photos belong to no item and have a null `item_id`.
  await insertRows(tx, 'public.group_order_images', [
    ...items.map(({ order, item, i, id }) => image(order, id, item.photo, i)),
    ...GROUP_ORDERS.flatMap((order) =>
      (order.overview ?? []).map((photo, i) => image(order, null, photo, order.items.length + i)),
    ),
  ])
}

/** The change log of each order, and the earlier quantities of joins that were changed. */
async function seedChanges(tx: Queries) {
  // Event ids contain the age, so two events of one order need different ages. `end` is a day
  // counted like `closes`: for a changed closing date it is the earlier one, for a reopening the
  // one set then. These two actions need it, while others leave `detail` empty.
  await insertRows(
    tx,
    'public.group_order_events',
    GROUP_ORDERS.flatMap((order) =>
      (order.log ?? []).map(([age, action, end]) => ({
        id: idOf('group order event', `${order.key} ${age}`),
        group_order_id: idOfOrder(order.key),
        actor_id: idOfMember(order.organizer),
        action,
        detail:
          action === 'close_at_changed'
            ? { before: daysAgo(-end!), after: daysAgo(-order.closes) }
            : action === 'reopened'
              ? { close_at: daysAgo(-end!) }
              : {},
        created_at: daysAgo(age),
      })),
    ),
  )
  await insertRows(
    tx,
    'public.group_order_join_revisions',
    GROUP_ORDERS.flatMap((order) => {
      // Pairs counts with items by position and drops zeros: [2, 0, 1] yields the first item twice
      // and the third once.
      const piecesOf = (counts: number[]) =>
        order.items.flatMap(({ title }, i) =>
          counts[i] ? { item_id: idOfItem(order, i), qty: counts[i], title } : [],
        )
      // Only the earlier counts are in `changes`. The later ones come from `joins`, so whoever is
      // listed here must have a join in the same order.
      return Object.entries(order.changes ?? {}).map(([who, [age, before]]) => ({
        id: idOf('changed join', `${order.key} ${who}`),
        group_order_id: idOfOrder(order.key),
        joiner_id: idOfMember(who),
        before_qty: sum(before),
        after_qty: sum(order.joins[who]!),
        before_items: piecesOf(before),
        after_items: piecesOf(order.joins[who]!),
        created_at: daysAgo(age),
      }))
    }),
  )
}

async function seedJoins(tx: Queries) {
  // Joins follow the opening at steps of 0.3 days: in an order opened 10 days ago the third person
  // joins 9.1 days ago. The other two values keep a join at least 0.1 days before the closing date
  // and out of the future.
  const joins = GROUP_ORDERS.flatMap((order) =>
    Object.entries(order.joins).map(([who, pieces], i) => ({
      order,
      who,
      pieces,
      joined: Math.max(order.opened - 0.3 * (i + 1), -order.closes + 0.1, 0.05),
    })),
  )
  await insertRows(
    tx,
    'public.group_order_joins',
    joins.map(({ order, who, pieces, joined }) => ({
      id: idOfJoin(order, who),
      group_order_id: idOfOrder(order.key),
      joiner_id: idOfMember(who),
      qty: sum(pieces),
      note: order.notes?.[who] ?? null,
      created_at: daysAgo(joined),
      updated_at: daysAgo(joined),
    })),
  )
  // Items with quantity 0 get no row. The position is taken before they are dropped, so [0, 2]
  // still points to the second item.
  await insertRows(
    tx,
    'public.group_order_join_items',
    joins.flatMap(({ order, who, pieces }) =>
      pieces.flatMap((qty, i) =>
        qty === 0
          ? []
          : {
              id: idOf('joined item', `${idOfJoin(order, who)} ${i}`),
              join_id: idOfJoin(order, who),
              item_id: idOfItem(order, i),
              group_order_id: idOfOrder(order.key),
              joiner_id: idOfMember(who),
              qty,
            },
      ),
    ),
  )
  // Has to follow both inserts above, since the orders were written with `joiner_count` and
  // `total_qty` at 0.
  await tx.query('select private.count_joins(id) from public.group_orders')
  await insertRows(
    tx,
    'public.group_order_invitees',
    GROUP_ORDERS.flatMap((order) =>
      (order.invited ?? []).map((who) => ({
        group_order_id: idOfOrder(order.key),
        user_id: idOfMember(who),
        created_at: daysAgo(order.opened),
      })),
    ),
  )
  // Each joiner has seen the order on its opening day. The first 10 characters of the time are its
  // date.
  await insertRows(
    tx,
    'private.group_order_views',
    joins.map(({ order, who }) => ({
      group_order_id: idOfOrder(order.key),
      user_id: idOfMember(who),
      viewed_on: daysAgo(order.opened).slice(0, 10),
    })),
  )
  // Whoever left a note with a join also gets an inquiry, dated to the opening of the order.
  await insertRows(
    tx,
    'private.group_order_inquiries',
    GROUP_ORDERS.flatMap((order) =>
      Object.keys(order.notes ?? {}).map((who) => ({
        id: idOf('group order inquiry', `${order.key} ${who}`),
        group_order_id: idOfOrder(order.key),
        user_id: idOfMember(who),
        created_at: daysAgo(order.opened),
      })),
    ),
  )
}
