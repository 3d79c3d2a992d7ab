import type { UseQueryResult } from '@tanstack/react-query'
import { useTranslation } from 'react-i18next'
import { ScrollView, Text, View } from 'react-native'

import { Chip } from '@/components/core/Chip'
import { RetryLine } from '@/components/core/lists/ListFooter'
import { Skeleton } from '@/components/core/Skeleton'
import { versionLabel, type CatalogVersionEntry } from '@/lib/collection/catalogVersions'

interface CatalogVersionsProps {
  /** The product on the screen. */
  itemId: string
  /** In display order; null when there is nothing to choose from. */
  versions: readonly CatalogVersionEntry[] | null
  /** The query that loads the versions for members. Guests get them with the product. */
  query: Pick<UseQueryResult, 'isLoading' | 'isLoadingError' | 'refetch'>
  onSelect: (versionId: string) => void
}

/** Switches between the versions of a product. */
export function CatalogVersions({ itemId, versions, query, onSelect }: CatalogVersionsProps) {
  const { t } = useTranslation(['catalog', 'common'])
  if (!versions && !query.isLoading && !query.isLoadingError) return null
  return (
    <View className="gap-2">
      <Text accessibilityRole="header" className="text-sm font-semibold text-ink">
        {t('item.versions')}
      </Text>
      {versions ? (
        <ScrollView
          horizontal
          showsHorizontalScrollIndicator={false}
          className="-mx-4"
          contentContainerClassName="gap-2 px-4"
        >
          {versions.map((version) => {
            const label = versionLabel(version, versions)
            const isCurrent = version.id === itemId
            return (
              <Chip
                key={version.id}
                radio
                look="soft"
                label={label}
                accessibilityLabel={
                  isCurrent ? t('item.currentVersion', { name: label }) : undefined
                }
                selected={isCurrent}
                onPress={() => isCurrent || onSelect(version.id)}
              />
            )
          })}
        </ScrollView>
      ) : query.isLoading ? (
        <View accessibilityLabel={t('common:action.loading')} accessibilityState={{ busy: true }}>
          <Skeleton style={{ height: 36, width: '60%' }} />
        </View>
      ) : (
        <RetryLine text={t('item.versionsLoadFailed')} onPress={query.refetch} />
      )}
    </View>
  )
}
