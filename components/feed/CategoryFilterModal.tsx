import { useTranslation } from 'react-i18next'
import { ScrollView, Text, View } from 'react-native'

import { Button } from '@/components/core/Button'
import { CategoryChip } from '@/components/core/CategoryChip'
import { Chip } from '@/components/core/Chip'
import { SearchField } from '@/components/core/SearchField'
import { Sheet } from '@/components/core/Sheet'
import type { CategoryDisplayGroup } from '@/lib/core/categories/categories'

interface CategoryFilterModalProps {
  open: boolean
  onClose: () => void
  catQuery: string
  setCatQuery: (text: string) => void
  /** One of `regionTabs`; null for all. */
  catRegion: CategoryDisplayGroup | null
  setCatRegion: (region: CategoryDisplayGroup | null) => void
  regionTabs: readonly { value: CategoryDisplayGroup | null; label: string }[]
  /** The categories that match the text and the region. */
  catList: readonly { value: string }[]
  cat: string | null
  setCat: (cat: string | null | ((current: string | null) => string | null)) => void
  onSubmitCatalog: () => void
}

/** Picks the one category that Discover shows. */
export function CategoryFilterModal({
  open,
  onClose,
  catQuery,
  setCatQuery,
  catRegion,
  setCatRegion,
  regionTabs,
  catList,
  cat,
  setCat,
  onSubmitCatalog,
}: CategoryFilterModalProps) {
  const { t } = useTranslation('discover')
  const choose: typeof setCat = (choice) => {
    setCat(choice)
    onClose()
  }
  return (
    <Sheet
      tall
      visible={open}
      onClose={onClose}
      title={t('filter.title')}
      action={
        <Button variant="ghost" label={t('filter.close')} onPress={onClose} className="-mr-5" />
      }
      footer={
        <>
          <Button
            variant="secondary"
            label={t('filter.submit')}
            onPress={() => {
              onClose()
              onSubmitCatalog()
            }}
          />
          {cat && <Button variant="ghost" label={t('filter.clear')} onPress={() => choose(null)} />}
        </>
      }
    >
      <View className="flex-1 gap-4 px-5 pt-1">
        <SearchField
          placeholder={t('filter.searchPlaceholder')}
          value={catQuery}
          onChangeText={setCatQuery}
        />
        <View accessibilityRole="radiogroup" className="flex-row flex-wrap gap-2">
          {regionTabs.map(({ value, label }) => (
            <Chip
              key={value ?? 'all'}
              radio
              label={label}
              selected={value === catRegion}
              onPress={() => setCatRegion(value)}
            />
          ))}
        </View>
        <ScrollView
          // The key mounts a new view for other categories, so that they start at the top.
          key={`${catRegion} ${catQuery}`}
          keyboardShouldPersistTaps="handled"
          keyboardDismissMode="on-drag"
          contentContainerStyle={{ paddingBottom: 16 }}
        >
          {catList.length > 0 ? (
            <View className="flex-row flex-wrap gap-2">
              {catList.map(({ value }) => (
                <CategoryChip
                  key={value}
                  code={value}
                  variant="color"
                  selected={value === cat}
                  disabled={false}
                  onPress={() => choose((current) => (current === value ? null : value))}
                />
              ))}
            </View>
          ) : (
            <Text className="py-8 text-center text-sm text-muted">{t('filter.empty')}</Text>
          )}
        </ScrollView>
      </View>
    </Sheet>
  )
}
