import { useTranslation } from 'react-i18next'
import { View } from 'react-native'

import { ChoiceChips, MultiChoiceChips } from '@/components/core/ChoiceChips'
import { useLiveText } from '@/lib/core/texts/liveText'
import {
  AUTHENTICITY_OPTIONS,
  BOX_STATES,
  boxConditionLabel,
  DISCLOSURES,
  OPENED_STATES,
  tradeOptionLabel,
  type TradeOptionList,
} from '@/lib/core/texts/options'
import type { ConditionValue } from '@/lib/market/condition'

interface ConditionFieldsProps<Value> {
  value: Value
  onChange: (value: Value) => void
  /** The condition of an older listing or of a collection item, which have other options. */
  legacyHint?: string | null
}

const labelsOf = (list: TradeOptionList) => (code: string) => tradeOptionLabel(list, code)
const authenticityLabel = labelsOf('authenticity')
const openedLabel = labelsOf('openedState')
const boxLabel = labelsOf('boxState')
const disclosureLabel = labelsOf('disclosure')

/** The part of a form that describes the state of an item. */
export function ConditionFields<Value extends ConditionValue>({
  value,
  onChange,
  legacyHint,
}: ConditionFieldsProps<Value>) {
  const { t } = useTranslation('listing', { keyPrefix: 'condition' })
  const legacyLabel = useLiveText(boxConditionLabel)
  const change = (changes: Partial<ConditionValue>) => onChange({ ...value, ...changes })
  const isSealed = value.openedState === 'sealed'
  const withoutSealedOnes = value.disclosures.filter((code) => code !== 'unchecked_sealed')
  return (
    <View className="gap-5">
      <ChoiceChips<string>
        label={t('authenticity')}
        hint={legacyHint && t('legacyHint', { hint: legacyLabel(legacyHint) })}
        options={AUTHENTICITY_OPTIONS}
        labelOf={authenticityLabel}
        value={value.authenticity}
        onChange={(authenticity) => change({ authenticity })}
      />
      <ChoiceChips<string>
        clearable
        label={t('openedState')}
        options={OPENED_STATES}
        labelOf={openedLabel}
        value={value.openedState}
        onChange={(openedState) =>
          change({
            openedState,
            disclosures: openedState === 'sealed' ? value.disclosures : withoutSealedOnes,
          })
        }
      />
      <ChoiceChips<string>
        clearable
        label={t('boxState')}
        options={BOX_STATES}
        labelOf={boxLabel}
        value={value.boxState}
        onChange={(boxState) => change({ boxState })}
      />
      <MultiChoiceChips<string>
        label={t('disclosures')}
        hint={t('disclosuresNote')}
        options={DISCLOSURES.filter((code) => isSealed || code !== 'unchecked_sealed')}
        labelOf={disclosureLabel}
        values={value.disclosures}
        onChange={(disclosures) => change({ disclosures })}
      />
    </View>
  )
}
