import { AnalyticsEvents, track } from '@/lib/core/analytics'
import { getGuestMode } from '@/lib/core/session/session'

import { useGuardedPush } from '@/lib/core/screens/guardedPush'
import { usePublicAuthAction } from '@/lib/shell/publicAuthAction'

export const MARKET_SOURCE_TTL_MS = 30_000

/** The control that led to the market. */
export type MarketSource = 'home_card' | 'discover' | 'profile' | 'other'

let pending: { source: MarketSource; at: number } | null = null

export function setMarketEntrySource(source: MarketSource, at = Date.now()): void {
  pending = { source, at }
}

/** Returns and clears the source of the current visit. The market calls it once per visit. */
export function takeMarketEntrySource(now = Date.now()): MarketSource {
  const entry = pending
  pending = null
  const age = entry ? now - entry.at : -1
  return entry && age >= 0 && age <= MARKET_SOURCE_TTL_MS ? entry.source : 'other'
}

export function useOpenMarket(source: MarketSource): () => void {
  const push = useGuardedPush()
  const signInFirst = usePublicAuthAction()
  return () => {
    const { isGuestReader, isMemberReady } = getGuestMode()
    const mayRead = isMemberReady || isGuestReader
    if (mayRead && !push('/market')) return
    setMarketEntrySource(source)
    track(AnalyticsEvents.marketEntryPressed, { source, member_ready: isMemberReady })
    if (!mayRead) signInFirst('/market')
  }
}
