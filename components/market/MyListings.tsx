import { useTranslation } from 'react-i18next'
import { Text } from 'react-native'

import { Button } from '@/components/core/Button'
import { EmptyState } from '@/components/core/EmptyState'
import { PagedList } from '@/components/core/lists/PagedList'
import { Page } from '@/components/core/Page'
import { RowButtons, TradeRow } from '@/components/market/TradeRow'
import { useGuardedPush } from '@/lib/core/screens/guardedPush'
import { tapOnce } from '@/lib/core/screens/tapOnce'
import { rawErrorMessage } from '@/lib/core/texts/errors'
import { useLiveText } from '@/lib/core/texts/liveText'
import { ntd } from '@/lib/core/texts/money'
import { listingName } from '@/lib/market/listings'
import { canSelfRestore, moderatedNotice } from '@/lib/market/moderation'
import {
  nextStatuses,
  shortStatusLabel,
  useListingStatus,
  useOwnListings,
  type OwnListing,
  type SellerStatus,
} from '@/lib/market/ownListings'

/** The screen on which sellers manage their fixed-price listings. */
export function MyListings() {
  const { t } = useTranslation('listing', { keyPrefix: 'mine' })
  const query = useOwnListings()
  const { changeStatus, isChanging } = useListingStatus('mine.updateFailed')
  return (
    <Page noScroll title={t('title')}>
      <PagedList
        query={query}
        renderItem={({ item }) => (
          <Row
            listing={item}
            isChanging={isChanging}
            onChange={(status) => changeStatus(item.id, status)}
          />
        )}
        empty={<EmptyState title={t('emptyTitle')} hint={t('emptyHint')} />}
        failed={{
          title: t('loadFailed'),
          hint: [
            // Offline, the query is only paused and has no error.
            query.error && t('diagnostic', { message: rawErrorMessage(query.error) }),
            t(query.isFetching ? 'retrying' : 'retryTap'),
          ]
            .filter(Boolean)
            .join('\n'),
        }}
        retryMore={t('loadMoreFailed')}
      />
    </Page>
  )
}

interface RowProps {
  listing: OwnListing
  /** Whether the status of any listing is being changed. */
  isChanging: boolean
  onChange: (status: SellerStatus) => void
}

function Row({ listing, isChanging, onChange }: RowProps) {
  const { t } = useTranslation('listing')
  const statusLabel = useLiveText(shortStatusLabel)
  const notice = useLiveText(moderatedNotice)
  const push = useGuardedPush()
  const { id, status } = listing
  const isTakenDown = !canSelfRestore(listing)
  return (
    <TradeRow
      bucket="listing-images"
      path={listing.listing_images[0]?.storage_path}
      title={listingName(listing) ?? t('unnamed')}
      tag={!!listing.group_id && t('mine.group')}
      onPress={() => push({ pathname: '/listings/[id]', params: { id } })}
      footer={
        isTakenDown || status === 'sold' ? (
          <Text className="text-sm text-muted">{isTakenDown ? notice() : t('mine.soldFinal')}</Text>
        ) : (
          <RowButtons>
            {nextStatuses(status).map((next) => (
              <Button
                key={next}
                size="sm"
                variant="secondary"
                label={t('mine.changeTo', { status: statusLabel(next) })}
                disabled={isChanging}
                onPress={() => tapOnce(() => onChange(next))}
              />
            ))}
          </RowButtons>
        )
      }
    >
      <Text className="text-base text-ink font-display-medium">{ntd(listing.price)}</Text>
      <Text className={`text-sm ${status === 'active' ? 'text-accent' : 'text-danger'}`}>
        {t('mine.statusLine', { status: statusLabel(status) })}
      </Text>
    </TradeRow>
  )
}
