import { useTranslation } from 'react-i18next'

import { TradeReviews } from '@/components/market/TradeReviews'
import { useLiveText } from '@/lib/core/texts/liveText'
import { personName } from '@/lib/core/texts/people'
import { dealReviewsKey, type DealRecord, type DealRole } from '@/lib/market/deals'

/** How buyer and seller rate each other after a deal. */
export function DealReviews({ deal, role }: { deal: DealRecord; role: DealRole }) {
  const { t } = useTranslation('deal')
  const party = role === 'seller' ? deal.buyer : deal.seller
  const name = useLiveText(personName)(party, t('partyFallback'))
  return (
    <TradeReviews
      trade={{ deal_id: deal.id }}
      queryKey={dealReviewsKey(deal.id)}
      party={{ id: party?.id, name }}
      texts={{
        title: t('detail.reviewTitle'),
        mine: t('detail.myReviewLabel'),
        give: t('detail.rateCounterparty', { name }),
        theirs: t('detail.theirReviewLabel', { name }),
        notYet: t('detail.notReviewedYet', { name }),
        failed: t('alert.reviewFailed'),
        duplicate: t('alert.reviewDup'),
      }}
    />
  )
}
