import { useEffect } from 'react'
import { Trans, useTranslation } from 'react-i18next'
import { Text } from 'react-native'

import { EmptyState } from '@/components/core/EmptyState'
import { PagedList } from '@/components/core/lists/PagedList'
import { Page } from '@/components/core/Page'
import { TradeRow } from '@/components/market/TradeRow'
import { useNowUntil } from '@/lib/core/clock'
import { useGuardedPush } from '@/lib/core/screens/guardedPush'
import { useLiveText } from '@/lib/core/texts/liveText'
import { ntd } from '@/lib/core/texts/money'
import { formatAuctionCountdown } from '@/lib/market/auctions'
import { bidStanding, refreshOwnBids, useOwnBids, type OwnBid } from '@/lib/market/bids'

/** The screen of the auctions in which the member bid. */
export function MyBids() {
  const { t } = useTranslation('auction', { keyPrefix: 'myBids' })
  const { t: tAuction } = useTranslation('auction')
  return (
    <Page noScroll title={t('title')}>
      <PagedList
        {...useOwnBids()}
        keyOf={(bid) => bid.auction_id}
        renderItem={({ item }) => <BidRow bid={item} />}
        empty={<EmptyState title={t('emptyTitle')} hint={t('emptyHint')} />}
        failed={{ title: tAuction('loadFailed') }}
        retryMore={t('retry')}
      />
    </Page>
  )
}

const COLORS = {
  cancelled: 'text-muted',
  leading: 'text-accent',
  outbid: 'text-danger',
  won: 'text-accent',
  lost: 'text-danger',
} as const

function BidRow({ bid: { auctions: auction, amount, bidder_id } }: { bid: OwnBid }) {
  const { t } = useTranslation('auction')
  const push = useGuardedPush()
  const now = useNowUntil(auction.ends_at)
  const countdown = useLiveText(formatAuctionCountdown)
  const standing = bidStanding(auction, bidder_id, now)
  const isLive = standing === 'leading' || standing === 'outbid'
  const isUnsettled = !isLive && auction.status === 'open'
  useEffect(() => {
    // A late bid may have extended the auction and taken the lead.
    if (isUnsettled) void refreshOwnBids()
  }, [auction.id, isUnsettled])
  const time = isLive
    ? countdown(auction.ends_at, now)
    : auction.status === 'ended' && t('countdown.ended')
  return (
    <TradeRow
      bucket="auction-images"
      path={auction.auction_images[0]?.storage_path}
      title={auction.title}
      onPress={() => push({ pathname: '/auctions/[id]', params: { id: auction.id } })}
    >
      <Text className="text-sm text-muted">
        <Trans
          t={t}
          i18nKey="myBids.line"
          values={{ mine: ntd(amount), current: ntd(auction.current_price ?? 0) }}
          components={{ mine: <Text className="font-bold text-ink" />, cur: <Text /> }}
        />
      </Text>
      <Text className={`text-sm font-semibold ${COLORS[standing]}`}>
        {[t(`myBids.status.${standing}`), time].filter(Boolean).join('・')}
      </Text>
    </TradeRow>
  )
}
