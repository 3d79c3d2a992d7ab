import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { Pressable, Text, View } from 'react-native'

import { Card } from '@/components/core/Card'
import { EmptyState } from '@/components/core/EmptyState'
import { RetryLine } from '@/components/core/lists/ListFooter'
import { PagedList } from '@/components/core/lists/PagedList'
import { PersonRow } from '@/components/core/PersonRow'
import { Sheet } from '@/components/core/Sheet'
import { Tag } from '@/components/core/Tag'
import { stamp } from '@/lib/core/clock'
import { ntd } from '@/lib/core/texts/money'
import type { AuctionRecord } from '@/lib/market/auctions'
import { TOP_BIDS, useAllBids, useTopBids, type AuctionBidRecord } from '@/lib/market/bids'

type Bids = Pick<AuctionRecord, 'id' | 'bid_count'>

/** Who bid how much, on the page of an auction. */
export function BidList({ auction: { id, bid_count: n } }: { auction: Bids }) {
  const { t } = useTranslation('auction', { keyPrefix: 'detail.bids' })
  const { data: bids, isError, refetch } = useTopBids(id)
  const [showsAll, setShowsAll] = useState(false)
  return (
    <View className="gap-3">
      <View className="flex-row items-center justify-between gap-3">
        <Text accessibilityRole="header" className="shrink text-lg font-bold text-ink">
          {t('title', { n })}
        </Text>
        {n > TOP_BIDS && (
          <Pressable
            accessibilityRole="button"
            hitSlop={12}
            onPress={() => setShowsAll(true)}
            className="active:opacity-60"
          >
            <Text className="text-sm font-semibold text-accent">{t('seeAll')}</Text>
          </Pressable>
        )}
      </View>
      {n > TOP_BIDS && (
        <Text className="text-sm text-muted">{t('previewLimit', { limit: TOP_BIDS })}</Text>
      )}
      {bids?.length ? (
        <Card className="">
          {bids.map((bid, index) => (
            <BidRow key={bid.id} bid={bid} isTop={!index} divider={index < bids.length - 1} />
          ))}
        </Card>
      ) : (
        !n && <Text className="text-sm text-muted">{t('none')}</Text>
      )}
      {isError && <RetryLine onPress={refetch} />}
      <AllBids
        visible={showsAll}
        onClose={() => setShowsAll(false)}
        auction={{ id, bid_count: n }}
      />
    </View>
  )
}

interface BidRowProps {
  bid: AuctionBidRecord
  isTop: boolean
  divider?: boolean
}

function BidRow({ bid, isTop, divider }: BidRowProps) {
  const { t } = useTranslation('auction', { keyPrefix: 'detail.bids' })
  return (
    <PersonRow
      id={bid.bidder_id ?? ''}
      profile={bid.profiles}
      subtitle={stamp(bid.created_at, 'M/D HH:mm')}
      size={28}
      divider={divider}
      right={
        <View className="flex-row items-center gap-2">
          {isTop && <Tag label={t('top').trim()} />}
          <Text className="text-base text-ink font-display-medium">{ntd(bid.amount)}</Text>
        </View>
      }
    />
  )
}

interface AllBidsProps {
  auction: Bids
  visible: boolean
  onClose: () => void
}

function AllBids({ auction, visible, onClose }: AllBidsProps) {
  const { t } = useTranslation('auction', { keyPrefix: 'detail.allBids' })
  return (
    <Sheet tall visible={visible} onClose={onClose} title={t('title', { n: auction.bid_count })}>
      <AllBidRows auctionId={auction.id} />
    </Sheet>
  )
}

/** Mounted each time the sheet opens, so that the bids aren't loaded before. */
function AllBidRows({ auctionId }: { auctionId: string }) {
  const { t } = useTranslation('auction')
  return (
    <PagedList
      flush
      query={useAllBids(auctionId)}
      renderItem={({ item, index }) => <BidRow bid={item} isTop={!index} divider />}
      empty={<EmptyState title={t('detail.allBids.empty')} />}
      failed={{ title: t('loadFailed') }}
      retryMore={t('detail.allBids.retry')}
    />
  )
}
