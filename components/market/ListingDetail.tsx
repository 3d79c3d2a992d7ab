import { useLocalSearchParams } from 'expo-router'
import { useEffect, useEffectEvent, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { Text } from 'react-native'

import { RetryLine } from '@/components/core/lists/ListFooter'
import { Page } from '@/components/core/Page'
import type { Notice } from '@/components/core/PageNotice'
import { ReportModal } from '@/components/core/ReportModal'
import { BatchBlock } from '@/components/market/BatchBlock'
import { EditHistory } from '@/components/market/EditHistory'
import { ListingBar } from '@/components/market/ListingBar'
import { ListingFacts, ListingHead } from '@/components/market/ListingFacts'
import { SellerCard } from '@/components/market/SellerCard'
import { TradeActions } from '@/components/market/TradeActions'
import { TradePhotos } from '@/components/market/TradePhotos'
import { listingShareUrl } from '@/lib/core/addresses'
import { AnalyticsEvents, track } from '@/lib/core/analytics'
import { listView } from '@/lib/core/lists/pagedList'
import { useGuestMode } from '@/lib/core/session/session'
import { ntd } from '@/lib/core/texts/money'
import { listingName, useListing, type ListingRecord } from '@/lib/market/listings'
import { isPublicMarketUnavailable } from '@/lib/market/publicListings'
import { usePublicAuthAction } from '@/lib/shell/publicAuthAction'

/** The page of a listing: one item at a fixed price. */
export function ListingDetail() {
  const { id } = useLocalSearchParams<{ id: string }>()
  const { t } = useTranslation('listing')
  const query = useListing(id)
  const notice = useNotice(query)
  if (query.data) {
    return <LoadedListing listing={query.data} isStale={query.isError} refetch={query.refetch} />
  }
  return <Page title={t('detail.title')} state={notice} />
}

function useNotice(query: ReturnType<typeof useListing>): 'loading' | Notice {
  const { t } = useTranslation(['listing', 'market'])
  const { isGuestReader } = useGuestMode()
  if (isGuestReader && query.data === null) {
    return {
      kind: 'locked',
      title: t('detail.guest.unavailableTitle'),
      hint: t('detail.guest.unavailableHint'),
    }
  }
  if (query.data !== null && listView(query) === 'loading') return 'loading'
  const texts =
    isGuestReader && isPublicMarketUnavailable(query.error)
      ? { title: t('market:guest.unavailableTitle'), hint: t('market:guest.unavailableHint') }
      : { title: t('detail.loadFailed'), hint: t('detail.loadFailedHint') }
  return { kind: 'failed', ...texts, retry: query.refetch, isRetrying: query.isFetching }
}

interface LoadedListingProps {
  listing: ListingRecord
  /** Whether the last refetch has failed. */
  isStale: boolean
  refetch: () => Promise<unknown>
}

function LoadedListing({ listing, isStale, refetch }: LoadedListingProps) {
  const { id } = listing
  const { t } = useTranslation('listing')
  const { memberUid, isGuestReader } = useGuestMode()
  const signInFirst = usePublicAuthAction()
  const [isReporting, setIsReporting] = useState(false)
  const isOwn = !!memberUid && listing.seller_id === memberUid
  const signIn = () => signInFirst(`/listings/${id}`, () => {})
  const report = () => setIsReporting(true)

  const trackView = useEffectEvent(() =>
    track(AnalyticsEvents.listingViewed, {
      listing_id: id,
      status: listing.status,
      price: listing.price,
    }),
  )
  useEffect(() => {
    if (!isOwn) trackView()
  }, [id, isOwn])

  const share = {
    text: t('detail.shareMessage', {
      name: listingName(listing) ?? t('fallbackItemName'),
      amount: ntd(listing.price),
    }),
    link: listingShareUrl(id),
  }
  return (
    <Page
      title={t('detail.title')}
      right={
        <TradeActions
          share={share}
          report={
            isOwn
              ? null
              : {
                  title: t('detail.reportMenuTitle'),
                  actions: [{ text: t('detail.report'), onPress: report }],
                  signIn: isGuestReader ? signIn : undefined,
                }
          }
        />
      }
      bar={<ListingBar listing={listing} isOwn={isOwn} share={share} />}
      onRefresh={refetch}
    >
      {isStale && <RetryLine text={t('detail.loadFailed')} onPress={refetch} />}
      <TradePhotos photos={listing.listing_images} bucket="listing-images" />
      <ListingHead listing={listing} isOwn={isOwn} />
      <ListingFacts listing={listing} isGuest={isGuestReader} />
      {!!listing.description && (
        <Text selectable className="text-base text-ink">
          {listing.description}
        </Text>
      )}
      <BatchBlock listing={listing} signIn={isGuestReader ? signIn : undefined} />
      <SellerCard listing={listing} isGuest={isGuestReader} />
      <EditHistory listing={listing} signIn={isGuestReader ? signIn : undefined} />
      <Text className="text-xs text-muted">
        {t('detail.safetyNotice')}
        {isOwn ? (
          t('detail.reportScam')
        ) : (
          <Text
            accessibilityRole="link"
            onPress={isGuestReader ? signIn : report}
            className="font-bold text-accent"
          >
            {t('detail.reportScam')}
          </Text>
        )}
      </Text>
      <ReportModal
        visible={isReporting}
        targetType="listing"
        targetId={id}
        onClose={() => setIsReporting(false)}
      />
    </Page>
  )
}
