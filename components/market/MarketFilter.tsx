import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { View } from 'react-native'

import { Button } from '@/components/core/Button'
import { CategoryPicker } from '@/components/core/CategoryPicker'
import { ChoiceChips } from '@/components/core/ChoiceChips'
import { FilterChip } from '@/components/core/lists/FilterChip'
import { SearchField } from '@/components/core/SearchField'
import { Sheet } from '@/components/core/Sheet'
import { hexOf, labelOf } from '@/lib/core/categories/categoryStore'
import { useLiveText } from '@/lib/core/texts/liveText'
import { scaleLabel, SCALES } from '@/lib/core/texts/options'

/** The search that the tabs of `MarketBrowse` share: it stays when the tab changes. */
export interface MarketPaneProps {
  /** The text as typed; `useSearchTerm` turns it into the search term. */
  search: string
  onSearch: (text: string) => void
  cat: string | null
  onCat: (code: string | null) => void
  scale: string | null
  onScale: (scale: string | null) => void
}

interface MarketFilterProps extends Omit<MarketPaneProps, 'scale' | 'onScale'> {
  scale?: string | null
  /** Without it, there is no choice of a scale. */
  onScale?: (scale: string | null) => void
  placeholder?: string
}

/** The header of a market list: search field, category and scale. */
export function MarketFilter({
  search,
  onSearch,
  cat,
  onCat,
  scale = null,
  onScale,
  placeholder,
}: MarketFilterProps) {
  const { t } = useTranslation('market', { keyPrefix: 'filter' })
  const categoryName = useLiveText(labelOf)
  const scaleName = useLiveText(scaleLabel)
  const [isPicking, setIsPicking] = useState(false)
  const [hasScales, setHasScales] = useState(false)
  const closePicker = () => setIsPicking(false)
  return (
    <View className="gap-3 px-4 py-3">
      <SearchField
        placeholder={placeholder ?? t('placeholderDefault')}
        value={search}
        onChangeText={onSearch}
      />
      <View className="flex-row flex-wrap gap-2">
        <FilterChip
          label={cat ? categoryName(cat) : t('addCategory')}
          isSet={!!cat}
          color={cat ? hexOf(cat) : undefined}
          onPress={() => (cat ? onCat(null) : setIsPicking(true))}
        />
        {onScale && (
          <FilterChip
            label={scale ? scaleName(scale) : t('addScale')}
            isSet={!!scale}
            expanded={hasScales}
            onPress={() => (scale ? onScale(null) : setHasScales(!hasScales))}
          />
        )}
      </View>
      {onScale && hasScales && (
        <ChoiceChips<string>
          clearable
          scrolls
          options={SCALES}
          labelOf={scaleLabel}
          value={scale}
          onChange={(value) => {
            onScale(value)
            setHasScales(false)
          }}
        />
      )}
      <Sheet
        visible={isPicking}
        onClose={closePicker}
        title={t('categoryTitle')}
        action={
          <Button label={t('close')} variant="ghost" onPress={closePicker} className="-mr-5" />
        }
      >
        <View className="px-5">
          <CategoryPicker
            variant="color"
            maxHeight={340}
            selected={cat ? [cat] : []}
            onSelect={(code) => {
              onCat(code === cat ? null : code)
              closePicker()
            }}
          />
        </View>
      </Sheet>
    </View>
  )
}
