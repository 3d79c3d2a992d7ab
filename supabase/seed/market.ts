/*
 * Fills the tables for wanted posts, listings, deals, auctions and their pictures and reviews from
 * the text modules. Rows refer to one another by ids computed from readable keys, so nothing is
 * read back from the database to link them, and seedModeration and the notices can compute the
 * same ids again. Photos go through the album, whose answer supplies the storage path. Ages are
 * days before now, and a negative one lies ahead.
 */
import type { Queries } from '../../dev/backend/database'

import type { Album } from './album'
import { idOfProduct, PRODUCTS } from './catalog'
import { idOfPiece } from './collections'
import { idOfMember } from './members'
import { randomFrom } from './random'
import { daysAgo, idOf, insertRows } from './rows'
import { AUCTIONS } from './texts/auctions'
import { DEALS } from './texts/deals'
import { BATCHES, EDITS, LISTINGS } from './texts/listings'
import { WANTED } from './texts/wanted'

/**
 * Makes one row per shot: a thing with three shots gets sort_order 0, 1 and 2, and one without a
 * number gets a single row. The column argument names the foreign key, so listings and auctions
 * can share this.
 */
const images = (
  album: Album,
  bucket: string,
  column: string,
  things: { id: string; owner: string; photo: string; shots?: number }[],
) =>
  things.flatMap(({ id, owner, photo, shots = 1 }) =>
    Array.from({ length: shots }, (_, shot) => ({
      id: idOf(bucket, `${id} ${shot}`),
      [column]: id,
      storage_path: album.add(bucket, owner, photo, shot).path,
      sort_order: shot,
    })),
  )

export const idOfListing = (key: string): string => idOf('listing', key)
/**
 * The title serves as the key, so two wanted posts must not have the same title.
 */
export const idOfWanted = (title: string): string => idOf('wanted', title)
/**
 * Listing and buyer together make the key, which leaves room for one deal per buyer on a listing.
 * seedModeration rebuilds such an id from the same pair.
 */
export const idOfDeal = (deal: { listing: string; buyer: string }): string =>
  idOf('deal', `${deal.listing} ${deal.buyer}`)
export const idOfAuction = (key: string): string => idOf('auction', key)

export async function seedMarket(tx: Queries, album: Album): Promise<void> {
  await seedListings(tx, album)
  // Deals carry listing ids, so the listings go in first.
  await seedDeals(tx)
  await seedAuctions(tx, album)
  // Whether the budget is negotiable alternates with the position, true for 0 and false for 1, so
  // a post added in the middle flips those after it.
  await insertRows(
    tx,
    'public.wanted_posts',
    WANTED.map((wanted, i) => ({
      id: idOfWanted(wanted.title),
      requester_id: idOfMember(wanted.by),
      catalog_item_id: wanted.product ? idOfProduct(wanted.product) : null,
      title: wanted.title,
      description: wanted.text,
      budget: wanted.budget ?? null,
      budget_negotiable: i % 2 === 0,
      condition: wanted.condition ?? null,
      image_path: wanted.photo ? album.add('wanted-images', wanted.by, wanted.photo).path : null,
      trade_methods: wanted.meetup ? ['meetup', 'bank_transfer'] : ['seven_eleven_pay'],
      meetup_area: wanted.meetup ?? null,
      status: wanted.status ?? 'open',
      created_at: daysAgo(wanted.age),
      updated_at: daysAgo(wanted.age),
    })),
  )
}

/**
 * Groups go in before the listings that name them; pictures and revisions follow. The last step
 * reads the revisions back.
 */
async function seedListings(tx: Queries, album: Album) {
  // A batch has no age of its own and takes that of the first listing in it, so a batch needs at
  // least one listing.
  await insertRows(
    tx,
    'public.listing_groups',
    Object.entries(BATCHES).map(([key, { seller, all }]) => ({
      id: idOf('batch', key),
      seller_id: idOfMember(seller),
      take_all_price: all,
      created_at: daysAgo(LISTINGS.find(({ batch }) => batch === key)!.age),
    })),
  )
  // A removed listing counts as moderated one day after it was created: age 10 gives nine days
  // ago. A listing from a collection must name its product, because the piece is found by owner
  // and product.
  await insertRows(
    tx,
    'public.listings',
    LISTINGS.map((listing) => ({
      id: idOfListing(listing.key),
      seller_id: idOfMember(listing.seller),
      catalog_item_id: listing.product ? idOfProduct(listing.product) : null,
      custom_name: listing.name ?? null,
      scale: listing.scale ?? null,
      group_id: listing.batch ? idOf('batch', listing.batch) : null,
      collection_item_id: listing.isFromCollection
        ? idOfPiece(listing.seller, listing.product!)
        : null,
      price: listing.price,
      negotiable: listing.negotiable ?? false,
      authenticity: listing.authenticity ?? 'official',
      opened_state: listing.opened ?? null,
      box_state: listing.box ?? null,
      box_condition: listing.legacyCondition ?? null,
      disclosures: listing.flaws ?? [],
      trade_methods: listing.meetup ? ['meetup', 'seven_eleven'] : ['seven_eleven'],
      meetup_area: listing.meetup ?? null,
      description: listing.text,
      status: listing.status ?? 'active',
      moderated_at: listing.status === 'removed' ? daysAgo(listing.age - 1) : null,
      featured_until: listing.isSponsored ? daysAgo(-20) : null,
      featured_weight: listing.isSponsored ? 5 : 0,
      created_at: daysAgo(listing.age),
      updated_at: daysAgo(listing.age),
    })),
  )
  // Without a photo of its own a listing shows the one of its catalog product, so it needs either
  // a photo or a product.
  await insertRows(
    tx,
    'public.listing_images',
    images(
      album,
      'listing-images',
      'listing_id',
      LISTINGS.map((listing) => ({
        id: idOfListing(listing.key),
        owner: listing.seller,
        photo: listing.photo ?? PRODUCTS[listing.product!]!.photo,
        shots: listing.shots,
      })),
    ),
  )
  // Stored changes are pairs, and price: [900, 800] becomes { price: { before: 900, after: 800 }
  // }. The id is built from listing and age, so two edits of one listing need different ages.
  await insertRows(
    tx,
    'public.listing_revisions',
    EDITS.map(({ listing, age, changes }) => ({
      id: idOf('edit', `${listing} ${age}`),
      listing_id: idOfListing(listing),
      editor_id: idOfMember(LISTINGS.find(({ key }) => key === listing)!.seller),
      changes: Object.fromEntries(
        Object.entries(changes).map(([field, [before, after]]) => [field, { before, after }]),
      ),
      created_at: daysAgo(age),
    })),
  )
  // Takes the time of the newest revision. For a listing without revisions max() yields null, so
  // it counts as unedited.
  await tx.query(
    `update public.listings l set edited_at = (
       select max(created_at) from public.listing_revisions where listing_id = l.id
     )`,
  )
}

async function seedDeals(tx: Queries) {
  // A deal names just its listing and buyer; the reviews below need the seller too.
  const seller = new Map(LISTINGS.map((listing) => [listing.key, listing.seller]))
  // A deal of age 5 was made six days ago and last changed five days ago. dateNotifications later
  // takes updated_at as the time of the deal's notices.
  await insertRows(
    tx,
    'public.deals',
    DEALS.map((deal) => ({
      id: idOfDeal(deal),
      listing_id: idOfListing(deal.listing),
      buyer_id: idOfMember(deal.buyer),
      status: deal.status,
      agreed_price: deal.price ?? null,
      created_at: daysAgo(deal.age + 1),
      updated_at: daysAgo(deal.age),
    })),
  )
  await insertRows(
    tx,
    'public.reviews',
    DEALS.flatMap((deal) =>
      reviewsOf(
        { deal_id: idOfDeal(deal) },
        seller.get(deal.listing)!,
        deal.buyer,
        deal.age - 1,
        deal,
      ),
    ),
  )
}

/** What the two sides of a trade wrote about each other. */
export function reviewsOf(
  trade: Record<string, string>,
  seller: string,
  buyer: string,
  age: number,
  words: { ofSeller?: [number, string]; ofBuyer?: [number, string] },
) {
  // The first value in trade becomes part of the id, so it has to be the id of the deal or
  // auction. The writer's name keeps the two reviews of one trade apart.
  const review = (by: string, of: string, [rating, body]: [number, string], days: number) => ({
    id: idOf('review', `${Object.values(trade)[0]} ${by}`),
    ...trade,
    reviewer_id: idOfMember(by),
    reviewee_id: idOfMember(of),
    rating,
    body,
    created_at: daysAgo(days),
  })
  // A side without words gets no row. The seller answers 0.4 days after the buyer, as a smaller
  // age is a later time.
  return [
    ...(words.ofSeller ? [review(buyer, seller, words.ofSeller, age)] : []),
    ...(words.ofBuyer ? [review(seller, buyer, words.ofBuyer, age - 0.4)] : []),
  ]
}

/**
 * Works out the bids before inserting anything, because the auction rows hold their count, the
 * highest amount and the leader.
 */
async function seedAuctions(tx: Queries, album: Album) {
  const auctions = AUCTIONS.map((auction) => {
    const random = randomFrom(`bids for ${auction.key}`)
    // Days ago at which bidding stops. An auction with ends -3 closed three days ago and gives 3;
    // one still running gives 0.02, about half an hour ago, so no bid lies in the future.
    const until = Math.max(auction.ends * -1, 0.02)
    let amount = 0
    const bids = auction.bidders.map((bidder, i, all) => {
      // Zero means no bid yet, and the first bidder pays the start price. With start 500, step 50
      // and a draw of 2, the second bid is 600.
      amount = amount ? amount + auction.step * random.whole(1, 3) : auction.start
      // The extra 0.2 keeps the last bid short of the end. Four bidders get shares from 0.24 to
      // 0.95, so between ten and two days ago the last bid falls about 2.4 days ago.
      const share = (i + 1) / (all.length + 0.2)
      return {
        id: idOf('bid', `${auction.key} ${i}`),
        auction_id: idOfAuction(auction.key),
        bidder_id: idOfMember(bidder),
        amount,
        created_at: daysAgo(auction.opened - (auction.opened - until) * share),
      }
    })
    return { ...auction, bids }
  })
  // Bids rise in order, so the last one supplies price and leader. Without bidders both are null
  // and the count is 0.
  await insertRows(
    tx,
    'public.auctions',
    auctions.map((auction) => ({
      id: idOfAuction(auction.key),
      seller_id: idOfMember(auction.seller),
      catalog_item_id: auction.product ? idOfProduct(auction.product) : null,
      title: auction.title,
      description: auction.text,
      payment_methods: ['bank_transfer', 'seven_eleven_pay'],
      payment_note: '得標後三天內完成付款即可。',
      start_price: auction.start,
      min_increment: auction.step,
      anti_snipe_minutes: auction.antiSnipe ?? null,
      ends_at: daysAgo(-auction.ends),
      ends_at_extended: auction.isExtended ?? false,
      status: auction.status ?? 'open',
      current_price: auction.bids.at(-1)?.amount ?? null,
      bid_count: auction.bids.length,
      leader_id: auction.bids.at(-1)?.bidder_id ?? null,
      restrict_untrusted: auction.key === 'dragon',
      scale: auction.scale ?? null,
      created_at: daysAgo(auction.opened),
    })),
  )
  await insertRows(
    tx,
    'public.auction_images',
    images(
      album,
      'auction-images',
      'auction_id',
      auctions.map(({ key, seller, photo, shots }) => ({
        id: idOfAuction(key),
        owner: seller,
        photo,
        shots,
      })),
    ),
  )
  await insertRows(
    tx,
    'public.auction_bids',
    auctions.flatMap(({ bids }) => bids),
  )
  // The last bidder is the winner and trades reviews with the seller. The buyer's words come four
  // days after the end: ends -10 gives an age of 6.
  await insertRows(
    tx,
    'public.reviews',
    auctions.flatMap((auction) =>
      reviewsOf(
        { auction_id: idOfAuction(auction.key) },
        auction.seller,
        auction.bidders.at(-1) ?? '',
        -auction.ends - 4,
        auction,
      ),
    ),
  )
}
