import type { PropsWithChildren } from 'react'
import { useTranslation } from 'react-i18next'
import { ScrollView, View } from 'react-native'

import { Chip } from '@/components/core/Chip'
import { FilterChip } from '@/components/core/lists/FilterChip'
import { UnderlineTab } from '@/components/core/UnderlineTab'
import { hexOf, labelOf } from '@/lib/core/categories/categoryStore'
import { useLiveText } from '@/lib/core/texts/liveText'
import { scaleLabel, SCALES } from '@/lib/core/texts/options'
import type { DiscoverControls } from '@/lib/feed/discoverControls'
import { categoryPickerLabelKey, MODES, type DiscoverMode } from '@/lib/feed/discoverEntry'

const SHOWN_MODES = MODES.flatMap(({ key }): DiscoverMode[] => {
  if (key === 'newproduct') return []
  return key === 'both' ? [key, 'contests'] : [key]
})
const SORTS = ['random', 'new', 'hot'] as const

const ChipRow = ({ children }: PropsWithChildren) => (
  <ScrollView
    horizontal
    showsHorizontalScrollIndicator={false}
    keyboardShouldPersistTaps="handled"
    className="grow-0"
    contentContainerClassName="gap-2 px-4"
  >
    {children}
  </ScrollView>
)

interface DiscoverFiltersProps {
  discover: DiscoverControls
}

/** What is searched: posts, contests, the catalog or members. */
export function ModeTabs({ discover }: DiscoverFiltersProps) {
  const { t } = useTranslation('discover')
  return (
    <View accessibilityRole="tablist">
      <ScrollView
        horizontal
        showsHorizontalScrollIndicator={false}
        keyboardShouldPersistTaps="handled"
        className="grow-0"
        contentContainerClassName="grow px-2"
      >
        {SHOWN_MODES.map((mode) => (
          <UnderlineTab
            key={mode}
            label={t(`mode.${mode}`)}
            selected={mode === discover.mode}
            onPress={() => discover.changeMode(mode)}
            className="grow"
          />
        ))}
      </ScrollView>
    </View>
  )
}

/** Order, category and scale of the results, in one row that scrolls sideways. */
export function FilterChips({ discover }: DiscoverFiltersProps) {
  const { t } = useTranslation('discover')
  const categoryName = useLiveText(labelOf)
  const scaleName = useLiveText(scaleLabel)
  const { mode, cat, scale, scaleExpanded } = discover
  const category = cat && categoryName(cat)
  return (
    <ChipRow>
      {mode !== 'catalog' &&
        SORTS.map((sort) => (
          <Chip
            key={sort}
            radio
            look="soft"
            label={t(`sort.${sort}`)}
            selected={sort === discover.sort}
            onPress={() => discover.changeSort(sort)}
          />
        ))}
      {category ? (
        <FilterChip
          isSet
          label={category}
          color={hexOf(cat)}
          accessibilityLabel={t('guide.clearCategoryNamed', { category })}
          onPress={() => discover.changeCat(null)}
        />
      ) : (
        <FilterChip
          isSet={false}
          label={t(categoryPickerLabelKey(mode) ?? 'guide.chooseCategory')}
          onPress={discover.chooseFromStart}
        />
      )}
      {scale ? (
        <FilterChip isSet label={scaleName(scale)} onPress={() => discover.changeScale(null)} />
      ) : (
        <FilterChip
          isSet={false}
          label={t('addScale')}
          expanded={scaleExpanded}
          onPress={() => discover.expandScales(!scaleExpanded)}
        />
      )}
    </ChipRow>
  )
}

export function ScaleChips({ discover }: DiscoverFiltersProps) {
  const scaleName = useLiveText(scaleLabel)
  return (
    <ChipRow>
      {SCALES.map((scale) => (
        <Chip
          key={scale}
          look="soft"
          label={scaleName(scale)}
          selected={scale === discover.scale}
          onPress={() => {
            discover.changeScale(scale === discover.scale ? null : scale)
            discover.expandScales(false)
          }}
        />
      ))}
    </ChipRow>
  )
}
