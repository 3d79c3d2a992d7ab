import { useRouter } from 'expo-router'
import { useTranslation } from 'react-i18next'
import { Pressable, Text, View } from 'react-native'

import { Button } from '@/components/core/Button'
import { EmptyState } from '@/components/core/EmptyState'
import { Icon } from '@/components/core/Icon'
import { ResultList } from '@/components/feed/ResultList'
import type { SlidingHeader } from '@/lib/core/lists/slidingHeader'
import type { CatalogRow } from '@/lib/feed/catalogResults'
import type { DiscoverResults } from '@/lib/feed/discoverQueries'

interface CatalogResultsProps extends Pick<DiscoverResults, 'catalogQ'> {
  header: SlidingHeader
  onSubmitCatalog: () => void
}

export function CatalogResults({ header, catalogQ, onSubmitCatalog }: CatalogResultsProps) {
  const { t } = useTranslation('discover')
  const router = useRouter()
  return (
    <ResultList
      header={header}
      query={catalogQ}
      empty={<EmptyState title={t('catalog.emptyTitle')} hint={t('catalog.emptyHint')} />}
      footer={
        <Button
          variant="ghost"
          size="sm"
          label={t('catalog.submitFooter')}
          onPress={onSubmitCatalog}
        />
      }
      renderItem={({ item }) => (
        <CatalogItem
          item={item}
          onPress={() => router.push({ pathname: '/item/[id]', params: { id: item.id } })}
        />
      )}
    />
  )
}

function CatalogItem({ item, onPress }: { item: CatalogRow; onPress: () => void }) {
  const { t } = useTranslation('discover')
  return (
    <Pressable
      accessibilityRole="button"
      onPress={onPress}
      className="min-h-16 flex-row items-center gap-3 px-4 py-2.5 active:bg-muted/10"
    >
      <View className="min-w-0 flex-1">
        <Text className="text-base font-semibold text-ink">{item.name}</Text>
        <Text className="text-sm text-muted">{item.series}</Text>
        {!!item.version_count && (
          <Text className="text-xs font-semibold text-accent">
            {t('catalog.versionCount', { n: item.version_count })}
          </Text>
        )}
      </View>
      <Icon name="chevron-forward" size={18} className="text-tabInactive" />
    </Pressable>
  )
}
