import { useLocalSearchParams } from 'expo-router'
import { useState } from 'react'
import { Trans, useTranslation } from 'react-i18next'
import { Text } from 'react-native'

import { RetryLine } from '@/components/core/lists/ListFooter'
import { Page } from '@/components/core/Page'
import { pageStateOf } from '@/components/core/PageNotice'
import { ReportModal } from '@/components/core/ReportModal'
import { AuctionBar } from '@/components/market/AuctionBar'
import { AuctionSummary, AuctionTerms } from '@/components/market/AuctionSummary'
import { BidList } from '@/components/market/BidList'
import { TradeActions } from '@/components/market/TradeActions'
import { TradePhotos } from '@/components/market/TradePhotos'
import { TraderCard } from '@/components/market/TraderCard'
import { TradeReviews } from '@/components/market/TradeReviews'
import { auctionShareUrl } from '@/lib/core/addresses'
import { useGuestMode } from '@/lib/core/session/session'
import { useLiveText } from '@/lib/core/texts/liveText'
import { personName } from '@/lib/core/texts/people'
import { counterpartyOf } from '@/lib/market/auctionEnd'
import { useAuction, type AuctionRecord } from '@/lib/market/auctions'
import { auctionReviewsKey, refreshAuction, useAuctionWatch } from '@/lib/market/auctionWatch'

/** The screen of one auction. */
export function AuctionDetail() {
  const { id } = useLocalSearchParams<{ id: string }>()
  const { t } = useTranslation('auction')
  const query = useAuction(id)
  if (query.data) return <Auction key={id} auction={query.data} isStale={query.isError} />
  return (
    <Page
      title={t('title')}
      state={pageStateOf(query, { title: t('loadFailed'), hint: t('detail.loadFailedHint') })}
    />
  )
}

interface AuctionProps {
  auction: AuctionRecord
  /** Whether the last refetch has failed. */
  isStale: boolean
}

function Auction({ auction, isStale }: AuctionProps) {
  const { id, title } = auction
  const { t } = useTranslation('auction')
  const { memberUid } = useGuestMode()
  const { now, phase } = useAuctionWatch(auction)
  const [isReporting, setIsReporting] = useState(false)
  const isOwn = auction.seller_id === memberUid
  const report = () => setIsReporting(true)
  const share = { text: t('shareText', { title }), link: auctionShareUrl(id) }
  return (
    <Page
      title={t('title')}
      right={
        <TradeActions
          share={share}
          report={
            isOwn
              ? null
              : {
                  title: t('detail.menuTitle'),
                  actions: [{ text: t('detail.reportAction'), onPress: report }],
                }
          }
        />
      }
      bar={<AuctionBar auction={auction} phase={phase} share={share} />}
      onRefresh={() => refreshAuction(id)}
    >
      {isStale && <RetryLine text={t('loadFailed')} onPress={() => refreshAuction(id)} />}
      <TradePhotos photos={auction.auction_images} bucket="auction-images" />
      <AuctionSummary auction={auction} phase={phase} now={now} />
      <AuctionTerms auction={auction} />
      {!!auction.description && (
        <Text selectable className="text-base leading-6 text-ink">
          {auction.description}
        </Text>
      )}
      <TraderCard
        id={auction.seller_id}
        profile={auction.profiles}
        fallback={t('seller')}
        subtitle={t('seller')}
        action={t('detail.viewProfile')}
      />
      <BidList auction={auction} />
      <Reviews auction={auction} />
      <Text className="text-xs leading-5 text-muted">
        {isOwn ? (
          t('detail.notice.seller')
        ) : (
          <Trans
            t={t}
            i18nKey="detail.notice.buyer"
            components={{
              report: (
                <Text
                  accessibilityRole="link"
                  className="font-semibold text-accent"
                  onPress={report}
                />
              ),
            }}
          />
        )}
      </Text>
      <ReportModal
        visible={isReporting}
        targetType="auction"
        targetId={id}
        onClose={() => setIsReporting(false)}
      />
    </Page>
  )
}

/** The reviews after a won auction; only its seller and its winner see them. */
function Reviews({ auction }: { auction: AuctionRecord }) {
  const { t } = useTranslation('auction')
  const { memberUid } = useGuestMode()
  const nameOf = useLiveText(personName)
  const party = counterpartyOf(auction, memberUid)
  if (!party) return null
  const isOwn = auction.seller_id === memberUid
  const name = isOwn ? t('winner') : nameOf(auction.profiles, t('seller'))
  return (
    <TradeReviews
      trade={{ auction_id: auction.id }}
      queryKey={auctionReviewsKey(auction.id)}
      party={{ id: party, name }}
      texts={{
        title: t('detail.review.title'),
        mine: t('detail.review.mine'),
        give: t('detail.review.give', { name }),
        theirs: t('detail.review.theirs', { name }),
        notYet: t('detail.review.notYet', { name }),
        failed: t('detail.review.submitFailed'),
        duplicate: t('detail.review.duplicate'),
      }}
    />
  )
}
