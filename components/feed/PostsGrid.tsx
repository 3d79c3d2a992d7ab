import { useRouter } from 'expo-router'
import { useTranslation } from 'react-i18next'
import { Pressable, View } from 'react-native'

import { Icon } from '@/components/core/Icon'
import { ListUnderHeader } from '@/components/core/lists/ListUnderHeader'
import { usePagedRows, type PagedRows } from '@/components/core/lists/pagedRows'
import { Skeleton } from '@/components/core/Skeleton'
import { PostThumb } from '@/components/post/PostThumb'
import type { SlidingHeader } from '@/lib/core/lists/slidingHeader'
import { useContentWidth } from '@/lib/core/screens/wideWindow'
import type { PostTile } from '@/lib/feed/discoverGrid'

const COLUMNS = 3
const useCellSide = () => Math.floor(useContentWidth() / COLUMNS)

interface PostsGridProps extends PagedRows<PostTile> {
  under: SlidingHeader
}

export function PostsGrid({ under, ...paged }: PostsGridProps) {
  const side = useCellSide()
  const list = usePagedRows({ loading: <PostsGridSkeleton />, ...paged })
  return (
    <ListUnderHeader
      {...list}
      header={under}
      numColumns={COLUMNS}
      renderItem={({ item }) => <GridCell tile={item} side={side} />}
    />
  )
}

function GridCell({ tile, side }: { tile: PostTile; side: number }) {
  const { t } = useTranslation('post')
  const router = useRouter()
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={tile.caption?.trim() || t('title')}
      onPress={() => router.push({ pathname: '/post/[id]', params: { id: tile.id } })}
      style={{ width: side, height: side, padding: 1 }}
      className="active:opacity-70"
    >
      <PostThumb post={{ ...tile, isNsfw: tile.is_nsfw }} width={side - 2} className="" />
      {tile.multi && (
        <View className="absolute right-1.5 top-1.5">
          <Icon name="copy" size={16} color="#ffffff" />
        </View>
      )}
    </Pressable>
  )
}

export function PostsGridSkeleton() {
  const side = useCellSide()
  return (
    <View className="flex-row flex-wrap" importantForAccessibility="no-hide-descendants">
      {Array.from({ length: 12 }, (_, index) => (
        <View key={index} style={{ width: side, height: side, padding: 1 }}>
          <Skeleton style={{ flex: 1, borderRadius: 0 }} />
        </View>
      ))}
    </View>
  )
}
