import { useTranslation } from 'react-i18next'
import { View } from 'react-native'

import { ChoiceChips, MultiChoiceChips } from '@/components/core/ChoiceChips'
import { countyLabel, TW_COUNTIES } from '@/lib/core/texts/options'
import { TRADE_METHODS, tradeMethodLabel } from '@/lib/market/listings'

interface TradeTermsProps {
  methods: readonly string[]
  onMethods: (methods: string[]) => void
  /** The county to meet in, kept while `methods` doesn't include meeting. */
  area: string | null
  onArea: (area: string | null) => void
}

/** The form fields for how buyer and seller can trade the item. */
export function TradeTerms({ methods, onMethods, area, onArea }: TradeTermsProps) {
  const { t } = useTranslation('listing', { keyPrefix: 'form' })
  return (
    <View className="gap-5">
      <MultiChoiceChips<string>
        label={t('tradeMethods')}
        options={TRADE_METHODS}
        labelOf={tradeMethodLabel}
        values={methods}
        onChange={onMethods}
      />
      {methods.includes('meetup') && (
        <ChoiceChips<string>
          clearable
          label={t('meetupCounty')}
          options={TW_COUNTIES}
          labelOf={countyLabel}
          value={area}
          onChange={onArea}
        />
      )}
    </View>
  )
}
