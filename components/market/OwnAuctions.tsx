import { useTranslation } from 'react-i18next'
import { Text } from 'react-native'

import { EmptyState } from '@/components/core/EmptyState'
import { PagedList } from '@/components/core/lists/PagedList'
import { TradeRow } from '@/components/market/TradeRow'
import { useNowUntil } from '@/lib/core/clock'
import { useGuardedPush } from '@/lib/core/screens/guardedPush'
import { useLiveText } from '@/lib/core/texts/liveText'
import { ntd } from '@/lib/core/texts/money'
import { useOwnAuctions, type OwnAuction } from '@/lib/market/auctionLists'
import { formatAuctionCountdown } from '@/lib/market/auctions'

/** The auctions in which the member sells, or sold. */
export function OwnAuctions({ when }: { when: 'active' | 'history' }) {
  const { t } = useTranslation('deal')
  const key = when === 'active' ? 'emptyAuctionActive' : 'emptyAuctionHistory'
  return (
    <PagedList
      {...useOwnAuctions(when)}
      renderItem={({ item }) => <OwnAuctionRow auction={item} />}
      empty={<EmptyState title={t(`list.${key}Title`)} hint={t(`list.${key}Hint`)} />}
      failed={{ title: t('loadFailed.title'), hint: t('loadFailed.hint') }}
      retryMore={t('loadFailed.retryMore')}
    />
  )
}

function OwnAuctionRow({ auction }: { auction: OwnAuction }) {
  const { t } = useTranslation('deal', { keyPrefix: 'list' })
  const push = useGuardedPush()
  const now = useNowUntil(auction.ends_at)
  const countdown = useLiveText(formatAuctionCountdown)
  const { id, status, current_price: price } = auction
  const outcome =
    status === 'cancelled'
      ? t('auctionCancelled')
      : t(auction.bid_count ? 'auctionWon' : 'auctionUnsold')
  return (
    <TradeRow
      bucket="auction-images"
      path={auction.auction_images[0]?.storage_path}
      title={auction.title}
      titleLines={2}
      onPress={() => push({ pathname: '/auctions/[id]', params: { id } })}
    >
      <Text className="text-base text-ink font-display-medium">
        {price === null ? t('priceFrom', { price: ntd(auction.start_price) }) : ntd(price)}
      </Text>
      <Text className="text-sm text-muted">{t('bids', { count: auction.bid_count })}</Text>
      <Text
        className={`text-sm font-semibold ${status === 'open' ? 'text-accent' : 'text-danger'}`}
      >
        {status === 'open' ? countdown(auction.ends_at, now) : outcome}
      </Text>
    </TradeRow>
  )
}
