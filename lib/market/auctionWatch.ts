import { useQuery } from '@tanstack/react-query'
import { useEffect } from 'react'

import { supabase } from '@/lib/core/backend/supabase'
import { useNowUntil } from '@/lib/core/clock'
import { queryClient, refreshQueries } from '@/lib/core/queryClient'
import { useIsScreenVisible } from '@/lib/core/screens/screenVisibility'
import { auctionKey, auctionPollState, type AuctionRecord } from '@/lib/market/auctions'

/** The best bids of an auction, for its page. */
export const topBidsKey = (id: string) => ['auction-bids', id]

/** The reviews that the seller and the winner wrote about each other. */
export const auctionReviewsKey = (id: string) => ['auction-reviews', id]

const summaryKey = (id: string) => ['auction-live-summary', id]

type Summary = Pick<
  AuctionRecord,
  'status' | 'current_price' | 'bid_count' | 'leader_id' | 'ends_at' | 'ends_at_extended'
>

const knownAuction = (id: string) => queryClient.getQueryData<AuctionRecord | null>(auctionKey(id))

/** Merges fresh values into the cached auction, and refetches its bids if there are new ones. */
function mergeAuctionUpdate(id: string, news: Summary) {
  const known = knownAuction(id)
  if (!known) return
  queryClient.setQueryData<AuctionRecord>(auctionKey(id), { ...known, ...news })
  if (known.bid_count !== news.bid_count) {
    void queryClient.invalidateQueries({ queryKey: topBidsKey(id) })
  }
}

/** Refetches everything on an auction's page that can change. */
export const refreshAuction = (id: string) =>
  refreshQueries(auctionKey(id), topBidsKey(id), auctionReviewsKey(id))

/** Shows the member's own bid at once, before the auction is refetched. */
export async function noteOwnBid(id: string, uid: string, amount: number) {
  // A response from before the bid would show the member as outbid.
  await queryClient.cancelQueries({ queryKey: summaryKey(id) })
  const known = knownAuction(id)
  if (!known || amount <= (known.current_price ?? 0)) return
  queryClient.setQueryData<AuctionRecord>(auctionKey(id), {
    ...known,
    current_price: amount,
    leader_id: uid,
    bid_count: known.bid_count + 1,
  })
}

/**
 * An auction is refetched this long before its end. A late bid may have extended it, and the member
 * can still answer that bid.
 */
const LAST_LOOK_MS = 10_000

/**
 * Polls an auction while its screen is in front. Returns the current time and the auction's phase
 * at that time; both are updated as time passes.
 */
export function useAuctionWatch({ id, ...auction }: AuctionRecord) {
  const now = useNowUntil(auction.ends_at)
  const isVisible = useIsScreenVisible()
  const { phase, poll, intervalMs } = auctionPollState(auction, now)
  useQuery({
    queryKey: summaryKey(id),
    queryFn: async ({ signal }) => {
      const { data } = await supabase
        .from('auctions')
        .select('status, current_price, bid_count, leader_id, ends_at, ends_at_extended')
        .eq('id', id)
        .abortSignal(signal)
        .single()
        .throwOnError()
      // Not during rendering: the first render gets the cached response of an earlier visit.
      mergeAuctionUpdate(id, data)
      return data
    },
    enabled: poll && isVisible,
    refetchInterval: intervalMs,
    staleTime: 0,
  })

  const isClosing = phase === 'live' && Date.parse(auction.ends_at) - now < LAST_LOOK_MS
  useEffect(() => {
    if (isClosing || phase === 'settling') {
      void queryClient.invalidateQueries({ queryKey: summaryKey(id) })
    }
  }, [id, isClosing, phase])

  // On return from another screen or app, the member must not bid on outdated values.
  useEffect(() => {
    if (!isVisible) return () => void refreshAuction(id)
  }, [id, isVisible])

  return { now, phase }
}
