import { useRouter } from 'expo-router'
import { useTranslation } from 'react-i18next'
import { Pressable, ScrollView, Text, View } from 'react-native'

import { Spinner } from '@/components/core/Spinner'
import { StorageThumbnail } from '@/components/core/StorageThumbnail'
import type { DiscoverResults } from '@/lib/feed/discoverQueries'
import type { SaleTile } from '@/lib/feed/discoverTiles'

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
            <SaleTileCard key={tile.id} tile={tile} />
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

const PICTURE = { width: 112, height: 112, borderRadius: 12 } as const

function SaleTileCard({ tile }: { tile: SaleTile }) {
  const { t } = useTranslation('discover')
  const router = useRouter()
  const price =
    tile.price === null ? t('sale.negotiablePrice') : `NT$${tile.price.toLocaleString()}`
  return (
    <Pressable
      accessibilityRole="button"
      onPress={() => router.push({ pathname: '/post/[id]', params: { id: tile.id } })}
      className="w-28 active:opacity-70"
    >
      {tile.thumb ? (
        <StorageThumbnail
          bucket="post-images"
          path={tile.thumb}
          style={PICTURE}
          contentFit="cover"
          transition={150}
          blurRadius={tile.is_nsfw ? 20 : 0}
        />
      ) : (
        <View style={PICTURE} className="bg-accent2/20" />
      )}
      <View className="mt-1.5 flex-row flex-wrap items-baseline">
        <Text className="text-sm text-accent font-display">{price}</Text>
        {tile.negotiable && (
          // A full-width bracket ends in half a blank, which may lie outside.
          <Text className="-mr-1.5 text-xs text-accent">{t('sale.negotiable').trim()}</Text>
        )}
      </View>
      {!!tile.caption && (
        <Text numberOfLines={1} className="text-xs text-muted">
          {tile.caption}
        </Text>
      )}
    </Pressable>
  )
}
