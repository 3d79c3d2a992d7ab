import { useTranslation } from 'react-i18next'
import { Text, View } from 'react-native'

import { SpecRows } from '@/components/market/SpecRows'
import { useGuestMode } from '@/lib/core/session/session'
import { useLiveText } from '@/lib/core/texts/liveText'
import { ntd } from '@/lib/core/texts/money'
import { paymentMethodLabel, scaleLabel } from '@/lib/core/texts/options'
import {
  auctionResultLabel,
  formatAuctionCountdown,
  type AuctionPhase,
  type AuctionRecord,
} from '@/lib/market/auctions'

interface AuctionSummaryProps {
  auction: AuctionRecord
  phase: AuctionPhase
  now: number
}

/** What is auctioned, for how much and for how long. */
export function AuctionSummary({ auction, phase, now }: AuctionSummaryProps) {
  const { t } = useTranslation('auction')
  const { memberUid } = useGuestMode()
  const scaleName = useLiveText(scaleLabel)
  const resultOf = useLiveText(auctionResultLabel)
  const countdown = useLiveText(formatAuctionCountdown)
  const { catalog_items: product, scale, current_price: price } = auction
  const result = resultOf(auction, memberUid)
  const origin = [product?.brand, product?.series].filter(Boolean).join('｜')
  const state =
    auction.status === 'cancelled'
      ? t('detail.cancelled')
      : phase === 'settling'
        ? t('detail.settling')
        : countdown(auction.ends_at, now)
  return (
    <View className="gap-3">
      <View className="gap-1">
        <Text accessibilityRole="header" className="text-xl font-bold text-ink">
          {auction.title}
        </Text>
        {!!product?.name && (
          <Text className="text-sm text-muted">
            {t('detail.catalogLine', { name: product.name })}
          </Text>
        )}
        {!!origin && <Text className="text-sm text-muted">{origin}</Text>}
        {!!scale && (
          <Text className="text-sm text-muted">
            {t('detail.scaleLine', { scale: scaleName(scale) })}
          </Text>
        )}
      </View>
      <View className="flex-row items-end gap-4">
        <View className="max-w-[75%]">
          <Text className="text-xs text-muted">
            {t(price === null ? 'detail.startPrice' : 'detail.currentTop')}
          </Text>
          <Text className="text-2xl text-ink font-display">
            {ntd(price ?? auction.start_price)}
          </Text>
        </View>
        {/* Takes the room that the price leaves, so that a long text doesn't break the price. */}
        <View className="flex-1 items-end">
          <Text
            // Screen readers announce the end, but not each second of the countdown.
            accessibilityLiveRegion={phase === 'live' ? 'none' : 'polite'}
            className={`text-right text-sm font-semibold ${phase === 'live' ? 'text-accent' : 'text-danger'}`}
          >
            {state}
          </Text>
          <Text className="text-sm text-muted">
            {t('detail.bidCount', { count: auction.bid_count })}
          </Text>
        </View>
      </View>
      {phase === 'live' && auction.leader_id === memberUid && (
        <Text className="text-base font-semibold text-accent">{t('detail.youLead')}</Text>
      )}
      {!!result && <Text className="text-base font-semibold text-danger">{result}</Text>}
      <Text className="text-xs text-muted">{t('detail.shippingNote')}</Text>
    </View>
  )
}

/** The rules of the auction, and how it is paid. */
export function AuctionTerms({ auction }: { auction: AuctionRecord }) {
  const { t } = useTranslation('auction')
  const methodName = useLiveText(paymentMethodLabel)
  const { anti_snipe_minutes: n, ends_at_extended: isExtended } = auction
  return (
    <SpecRows
      rows={[
        [t('detail.spec.minIncrement'), ntd(auction.min_increment)],
        [
          t('detail.spec.extension'),
          n
            ? t(`detail.extension.${isExtended ? 'ruleExtended' : 'rule'}`, { n })
            : t('detail.extension.none'),
        ],
        [
          t('detail.spec.paymentMethods'),
          auction.payment_methods.map((method) => methodName(method)).join(t('listSep')),
        ],
        [t('detail.spec.paymentNote'), auction.payment_note],
      ]}
    />
  )
}
