import { useTranslation } from 'react-i18next'
import { Text, View } from 'react-native'

import { SpecRows } from '@/components/market/SpecRows'
import { useLiveText } from '@/lib/core/texts/liveText'
import { ntd } from '@/lib/core/texts/money'
import { countyLabel, scaleLabel, tradeOptionLabel } from '@/lib/core/texts/options'
import { conditionText, disclosureView } from '@/lib/market/condition'
import { listingName, tradeMethodLabel, type ListingRecord } from '@/lib/market/listings'
import { canSelfRestore, moderatedNotice } from '@/lib/market/moderation'
import { listingStatusLabel } from '@/lib/market/ownListings'

/** The listing's name, price and status. */
export function ListingHead({ listing, isOwn }: { listing: ListingRecord; isOwn: boolean }) {
  const { t } = useTranslation('listing')
  const statusLabel = useLiveText(listingStatusLabel)
  const notice = useLiveText(moderatedNotice)
  const scaleName = useLiveText(scaleLabel)
  const { catalog_items: item, trade_methods: methods } = listing
  const maker = [item?.brand, item?.series].filter(Boolean).join('｜')
  const scale = listing.scale ?? item?.scale
  return (
    <View className="gap-1">
      <Text accessibilityRole="header" className="text-xl font-bold text-ink">
        {listingName(listing) ?? t('unnamed')}
      </Text>
      {!!maker && <Text className="text-sm text-muted">{maker}</Text>}
      {!!scale && (
        <Text className="text-sm text-muted">{t('detail.scale', { scale: scaleName(scale) })}</Text>
      )}
      <View className="mt-1 flex-row flex-wrap items-baseline gap-x-3">
        <Text className="text-2xl text-ink font-display">{ntd(listing.price)}</Text>
        {listing.negotiable && (
          <Text className="text-sm text-muted">{t('detail.negotiableTag')}</Text>
        )}
      </View>
      {methods.includes('seven_eleven') ? (
        <Text className="text-sm text-muted">{t('detail.tradeHintConvenience')}</Text>
      ) : (
        methods.length === 1 &&
        methods[0] === 'meetup' && (
          <Text className="text-sm text-muted">{t('detail.tradeHintMeetup')}</Text>
        )
      )}
      {listing.status !== 'active' && (
        <Text className="text-base font-bold text-danger">{statusLabel(listing.status)}</Text>
      )}
      {isOwn && !canSelfRestore(listing) && <Text className="text-sm text-danger">{notice()}</Text>}
    </View>
  )
}

/** The condition of the item, and how buyer and seller can trade it. */
export function ListingFacts({ listing, isGuest }: { listing: ListingRecord; isGuest: boolean }) {
  const { t } = useTranslation('listing')
  const optionName = useLiveText(tradeOptionLabel)
  const conditionOf = useLiveText(conditionText)
  const disclosed = useLiveText(disclosureView)(listing.disclosures)
  const methodName = useLiveText(tradeMethodLabel)
  const countyName = useLiveText(countyLabel)
  const { trade_methods: methods, meetup_area: area } = listing
  const separator = t('listSeparator')
  return (
    <View className="gap-2">
      <SpecRows
        rows={[
          [t('detail.spec.authenticity'), optionName('authenticity', listing.authenticity)],
          [t('detail.spec.condition'), conditionOf(listing)],
          [t('detail.spec.disclosures'), disclosed.labels.join(separator)],
          [
            t('detail.spec.tradeMethods'),
            methods.map((method) => methodName(method)).join(separator),
          ],
          [
            t('detail.spec.meetupArea'),
            isGuest
              ? methods.includes('meetup') && t('detail.guest.loginToView')
              : area && countyName(area),
          ],
        ]}
      />
      {!disclosed.hasDefect && (
        <Text className="text-xs text-muted">{t('detail.noDefectNotice')}</Text>
      )}
    </View>
  )
}
