import { useTranslation } from 'react-i18next'

import { TraderCard } from '@/components/market/TraderCard'
import type { ListingRecord } from '@/lib/market/listings'

/** Who sells a listing, and how their earlier trades went. */
export function SellerCard({ listing, isGuest }: { listing: ListingRecord; isGuest: boolean }) {
  const { t } = useTranslation('listing', { keyPrefix: 'detail' })
  const { seller_id: id, profiles: seller } = listing

  function rating() {
    if (isGuest) return t('guest.rating')
    if (!seller?.rating_count) return t('seller.noRating')
    const avg = seller.rating_avg?.toFixed(1) ?? '-'
    return t('seller.rating', { avg, count: seller.rating_count })
  }
  return (
    <TraderCard
      id={id}
      profile={seller}
      fallback={t('sellerFallback')}
      subtitle={rating()}
      action={t('seller.viewShop')}
    />
  )
}
