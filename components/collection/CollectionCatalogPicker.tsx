import { Image } from 'expo-image'
import { useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { FlatList, Keyboard, Pressable, Text, View } from 'react-native'

import { HideKeyboard } from '@/components/collection/HideKeyboard'
import { EmptyState } from '@/components/core/EmptyState'
import { Icon } from '@/components/core/Icon'
import { RetryLine } from '@/components/core/lists/ListFooter'
import { SearchField } from '@/components/core/SearchField'
import { Sheet } from '@/components/core/Sheet'
import { Spinner } from '@/components/core/Spinner'
import { TextLink } from '@/components/core/TextLink'
import {
  COLLECTION_CATALOG_LIMIT,
  useCollectionCatalog,
  type CatalogModel,
} from '@/lib/core/categories/catalogSearch'
import { listView } from '@/lib/core/lists/pagedList'
import { useClosing } from '@/lib/core/screens/closing'
import { useInsets } from '@/lib/core/theme'

interface CollectionCatalogPickerProps {
  onSelect: (model: CatalogModel) => void
  /** Called with the search text, to add an item that the catalog lacks. */
  onCustom?: (name: string) => void
  onClose: () => void
}

/** Lets the member pick the catalog product of an item. Open while it is mounted. */
export function CollectionCatalogPicker({
  onSelect,
  onCustom,
  onClose,
}: CollectionCatalogPickerProps) {
  const { t } = useTranslation('collection')
  const { bottom } = useInsets()
  const { close, sheet } = useClosing(onClose)
  const [typed, setTyped] = useState('')
  const search = useCollectionCatalog(typed)
  const list = useRef<FlatList<CatalogModel>>(null)
  const view = listView(search)
  const closeThen = (then: () => void) => {
    Keyboard.dismiss()
    close(then)
  }
  return (
    <Sheet tall {...sheet} onClose={() => close()} title={t('v2.findCatalog')}>
      <View className="gap-1 px-5 pb-2">
        <SearchField
          placeholder={t('v2.catalogSearch')}
          value={typed}
          onChangeText={(text) => {
            setTyped(text)
            // The next results replace these in the same list, and the best ones are on top.
            list.current?.scrollToOffset({ offset: 0, animated: false })
          }}
          returnKeyType="done"
        />
        <View className="flex-row flex-wrap justify-between">
          {onCustom && (
            <TextLink
              align="start"
              label={t('v2.createCustom')}
              onPress={() => closeThen(() => onCustom(typed.trim()))}
            />
          )}
          <HideKeyboard />
        </View>
        <Text accessibilityLiveRegion="polite" className="text-xs text-muted">
          {search.isFetching && search.data
            ? t('v2.searchUpdating')
            : t('v2.catalogLimit', { count: COLLECTION_CATALOG_LIMIT })}
        </Text>
      </View>
      {view === 'loading' ? (
        <Spinner fill />
      ) : view === 'failed' ? (
        <RetryLine text={t('v2.searchFailed')} onPress={search.refetch} />
      ) : (
        <FlatList
          ref={list}
          data={search.data}
          keyExtractor={(model) => model.id}
          keyboardShouldPersistTaps="handled"
          keyboardDismissMode="on-drag"
          contentContainerStyle={{ paddingBottom: bottom + 16 }}
          renderItem={({ item }) => (
            <Pressable
              accessibilityRole="button"
              onPress={() => closeThen(() => onSelect(item))}
              className="min-h-14 flex-row items-center gap-3 px-5 py-2 active:bg-muted/10"
            >
              <ModelRow model={item} />
            </Pressable>
          )}
          ListEmptyComponent={<EmptyState title={t('v2.noCatalogResults')} />}
        />
      )}
    </Sheet>
  )
}

/** A product's picture and name, with its brand and series. */
export function ModelRow({ model }: { model: CatalogModel }) {
  const facts = [model.brand, model.series].filter(Boolean).join(' · ')
  return (
    <>
      <View className="h-16 w-16 items-center justify-center overflow-hidden rounded-lg bg-accent/10">
        {model.official_image_url ? (
          <Image
            source={model.official_image_url}
            recyclingKey={model.id}
            cachePolicy="disk"
            contentFit="contain"
            transition={100}
            style={PICTURE}
          />
        ) : (
          <Icon name="cube-outline" size={24} className="text-accent/50" />
        )}
      </View>
      <View className="min-w-0 flex-1">
        <Text className="text-base font-semibold text-ink">{model.name}</Text>
        {!!facts && <Text className="text-sm text-muted">{facts}</Text>}
      </View>
    </>
  )
}

const PICTURE = { width: '100%', height: '100%' } as const
