import { useTranslation } from 'react-i18next'
import { Text, View } from 'react-native'

import { EmptyState } from '@/components/core/EmptyState'
import { PagedList } from '@/components/core/lists/PagedList'
import { MarketFilter, type MarketPaneProps } from '@/components/market/MarketFilter'
import { TradeRow } from '@/components/market/TradeRow'
import { useNow } from '@/lib/core/clock'
import { useGuardedPush } from '@/lib/core/screens/guardedPush'
import { useLiveText } from '@/lib/core/texts/liveText'
import { ntd } from '@/lib/core/texts/money'
import { scaleLabel } from '@/lib/core/texts/options'
import { useOpenAuctions, type OpenAuction } from '@/lib/market/auctionLists'
import { browseCountdown, useSearchTerm } from '@/lib/market/browse'

/** The auctions that are open for bids; members only. */
export function AuctionsBrowsePane(filter: MarketPaneProps) {
  const { t } = useTranslation('market')
  const search = { term: useSearchTerm(filter.search), cat: filter.cat, scale: filter.scale }
  return (
    <PagedList
      {...useOpenAuctions(search)}
      header={<MarketFilter {...filter} placeholder={t('auctionsPane.placeholder')} />}
      renderItem={({ item }) => <AuctionRow auction={item} />}
      empty={<EmptyState title={t('auctionsPane.emptyTitle')} hint={t('browse.emptyHint')} />}
      failed={{ title: t('browse.loadFailedTitle'), hint: t('browse.loadFailedHint') }}
      retryMore={t('browse.retryMore')}
    />
  )
}

function AuctionRow({ auction }: { auction: OpenAuction }) {
  const { t } = useTranslation('market')
  const push = useGuardedPush()
  const now = useNow()
  const countdown = useLiveText(browseCountdown)
  const scaleName = useLiveText(scaleLabel)
  const { id, scale, current_price: price } = auction
  return (
    <TradeRow
      bucket="auction-images"
      path={auction.auction_images[0]?.storage_path}
      title={auction.title}
      titleLines={2}
      onPress={() => push({ pathname: '/auctions/[id]', params: { id } })}
    >
      <Text className="text-base text-ink font-display-medium">
        {price === null ? t('browse.priceFrom', { price: ntd(auction.start_price) }) : ntd(price)}
      </Text>
      <View className="flex-row gap-1">
        <Text numberOfLines={1} className="shrink text-sm text-muted">
          {t('auctionsPane.meta', {
            count: auction.bid_count,
            countdown: countdown(auction.ends_at, now, 'Ended'),
          })}
        </Text>
        {!!scale && <Text className="text-sm text-muted">· {scaleName(scale)}</Text>}
      </View>
    </TradeRow>
  )
}
