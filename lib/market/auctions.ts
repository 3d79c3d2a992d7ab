import type { QueryData } from '@supabase/supabase-js'
import { useQuery } from '@tanstack/react-query'

import { supabase } from '@/lib/core/backend/supabase'
import { timeLeft } from '@/lib/core/clock'
import { i18n } from '@/lib/core/texts/i18n'

const AUCTION = `
  id, seller_id, catalog_item_id, title, description, payment_methods, payment_note, start_price,
  min_increment, anti_snipe_minutes, ends_at, status, current_price, bid_count, leader_id,
  ends_at_extended, restrict_untrusted, created_at, scale,
  profiles!auctions_seller_id_fkey(username, display_name, avatar_url),
  catalog_items(id, name, brand, series), auction_images(storage_path, sort_order)
` as const
const auctionRows = () =>
  supabase
    .from('auctions')
    .select(AUCTION)
    .order('sort_order', { referencedTable: 'auction_images' })
/** An auction of one item, with its photos in display order. */
export type AuctionRecord = QueryData<ReturnType<typeof auctionRows>>[number]

export const auctionKey = (id: string) => ['auction', id]

/** One auction; null when it is gone. */
export const useAuction = (id: string) =>
  useQuery({
    queryKey: auctionKey(id),
    queryFn: async ({ signal }) => {
      const { data } = await auctionRows()
        .eq('id', id)
        .abortSignal(signal)
        .maybeSingle()
        .throwOnError()
      return data
    },
  })

type Timed = Pick<AuctionRecord, 'status' | 'ends_at'>

// Functions that need the current time get it from the component (`useNowUntil`). If they read the
// clock themselves, components would not call them again as time passes.

/** The minimum for the next bid. */
export const minNextBid = (
  auction: Pick<AuctionRecord, 'start_price' | 'current_price' | 'min_increment'>,
): number =>
  auction.current_price === null
    ? auction.start_price
    : auction.current_price + auction.min_increment

/** Whether the auction accepts bids. */
export const isAuctionLive = ({ status, ends_at }: Timed, now: number): boolean =>
  status === 'open' && Date.parse(ends_at) > now

/** `settling`: the time is up, but the backend hasn't named the winner yet. */
export type AuctionPhase = 'live' | 'settling' | 'ended' | 'other'

interface PollPlan {
  phase: AuctionPhase
  poll: boolean
  intervalMs: number
}

/** Whether and how often to poll an auction. */
export function auctionPollState(auction: Timed, now: number): PollPlan {
  if (isAuctionLive(auction, now)) return { phase: 'live', poll: true, intervalMs: 30_000 }
  if (auction.status === 'open') return { phase: 'settling', poll: true, intervalMs: 60_000 }
  const phase = auction.status === 'ended' ? 'ended' : 'other'
  return { phase, poll: false, intervalMs: 60_000 }
}

/** Parses a typed bid. Empty text means the suggested amount; null means that it isn't a number. */
export function resolveBidAmount(text: string, suggested: number): number | null {
  const typed = text.trim()
  if (!typed) return suggested
  const amount = Math.round(Number(typed))
  return Number.isFinite(amount) ? amount : null
}

/** Whether somebody won. */
export const hasWinner = ({ status, leader_id }: Pick<AuctionRecord, 'status' | 'leader_id'>) =>
  status === 'ended' && !!leader_id

/** How a won auction ended for this user. Components call it through `useLiveText`. */
export function auctionResultLabel(
  auction: Pick<AuctionRecord, 'status' | 'leader_id'>,
  uid: string | null | undefined,
): string | null {
  if (!hasWinner(auction)) return null
  return i18n.t(auction.leader_id === uid ? 'auction:result.won' : 'auction:result.ended')
}

/** Components call it through `useLiveText`. */
export function formatAuctionCountdown(end: string, now: number): string {
  const left = timeLeft(end, now)
  if (!left) return i18n.t('auction:countdown.ended')
  return i18n.t(`auction:countdown.${left.unit}`, { count: left.count })
}
