import { useTranslation } from 'react-i18next'
import { Text } from 'react-native'

import { Card } from '@/components/core/Card'
import { PersonRow } from '@/components/core/PersonRow'
import { useGuardedPush } from '@/lib/core/guardedPush'
import type { ListingRecord } from '@/lib/market/listings'

/** Who sells it; leads to everything that they show. */
export function SellerCard({ listing, isGuest }: { listing: ListingRecord; isGuest: boolean }) {
  const { t } = useTranslation('listing', { keyPrefix: 'detail' })
  const push = useGuardedPush()
  const { seller_id: id, profiles: seller } = listing

  function rating() {
    if (isGuest) return t('guest.rating')
    if (!seller?.rating_count) return t('seller.noRating')
    const avg = seller.rating_avg?.toFixed(1) ?? '-'
    return t('seller.rating', { avg, count: seller.rating_count })
  }
  return (
    <Card className="">
      <PersonRow
        id={id}
        profile={seller}
        fallback={t('sellerFallback')}
        subtitle={rating()}
        size={40}
        right={<Text className="text-sm font-semibold text-accent">{t('seller.viewShop')}</Text>}
        onPress={() => push({ pathname: '/user/[id]', params: { id } })}
      />
    </Card>
  )
}
