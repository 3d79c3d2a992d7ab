import { useTranslation } from 'react-i18next'
import { ScrollView, Text, View } from 'react-native'

import { Spinner } from '@/components/core/Spinner'
import { SaleTileCard } from '@/components/post/SaleTileCard'
import type { DiscoverResults } from '@/lib/feed/discoverQueries'

interface SalePostsStripHeaderProps extends Pick<DiscoverResults, 'salePostsQ'> {
  searchTerm: string
}

/** Posts for sale in a row of their own, above the grid of all posts. */
export function SalePostsStripHeader({ salePostsQ, searchTerm }: SalePostsStripHeaderProps) {
  const { t } = useTranslation('discover')
  const tiles = salePostsQ.data ?? []

  function renderTiles() {
    if (salePostsQ.isLoading) {
      return (
        <View className="h-40 justify-center">
          <Spinner />
        </View>
      )
    }
    if (tiles.length) {
      return (
        <ScrollView
          horizontal
          showsHorizontalScrollIndicator={false}
          keyboardShouldPersistTaps="handled"
          contentContainerStyle={{ paddingHorizontal: 16, gap: 12 }}
        >
          {tiles.map((tile) => (
            <SaleTileCard key={tile.id} tile={tile} hasCaption />
          ))}
        </ScrollView>
      )
    }
    const message = salePostsQ.data
      ? searchTerm
        ? 'sale.emptySearch'
        : 'sale.empty'
      : 'sale.loadFailed'
    return <Text className="px-4 py-3 text-sm text-muted">{t(message)}</Text>
  }

  return (
    <View className="gap-3 py-3">
      <Text accessibilityRole="header" className="px-4 text-base font-bold text-ink">
        {tiles.length ? t('sale.titleCount', { n: tiles.length }) : t('sale.title')}
      </Text>
      {renderTiles()}
      <Text accessibilityRole="header" className="px-4 pt-2 text-base font-bold text-ink">
        {t('sale.postsHeader')}
      </Text>
    </View>
  )
}
