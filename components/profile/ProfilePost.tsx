import { useTranslation } from 'react-i18next'
import { Pressable, Text, View } from 'react-native'

import { PostThumb } from '@/components/post/PostThumb'
import { PinBadge } from '@/components/profile/PinBadge'
import { useContentWidth } from '@/lib/core/screens/wideWindow'
import type { PostLayout } from '@/lib/profile/memberProfile'
import type { ProfilePostItem } from '@/lib/profile/profilePosts'

export const GRID_COLUMNS = 3

/** One row of the list: the posts that are shown side by side. */
export interface PostsRow {
  id: string
  side: readonly ProfilePostItem[]
}

export function postsRows(posts: readonly ProfilePostItem[], layout: PostLayout): PostsRow[] {
  const columns = layout === 'grid' ? GRID_COLUMNS : 1
  return posts.flatMap((post, index) =>
    index % columns ? [] : { id: post.id, side: posts.slice(index, index + columns) },
  )
}

const LARGE_EDGE = 16
const LARGE_CORNER = { top: 12, right: LARGE_EDGE + 12 }

interface ProfilePostProps {
  post: ProfilePostItem
  layout: PostLayout
  isPinned: boolean
  onPress: () => void
}

/** A post of a profile, in the layout that its author chose. */
export function ProfilePost({ post, layout, isPinned, onPress }: ProfilePostProps) {
  const { t } = useTranslation('profile')
  const width = useContentWidth()
  const caption = post.caption?.trim() || t('reorder.noCaption')
  const press = {
    accessibilityRole: 'button',
    accessibilityLabel: caption,
    onPress,
  } as const
  if (layout === 'list') {
    return (
      <Pressable
        {...press}
        className="min-h-20 flex-1 flex-row items-center gap-3 px-4 py-2 active:bg-muted/10"
      >
        <PostThumb post={post} width={64} />
        <Text numberOfLines={2} className="min-w-0 flex-1 text-base text-ink">
          {caption}
        </Text>
        {isPinned && (
          <View className="h-5 w-5">
            <PinBadge style={{ top: 0, right: 0 }} />
          </View>
        )}
      </Pressable>
    )
  }
  const isGrid = layout === 'grid'
  const side = isGrid ? Math.floor(width / GRID_COLUMNS) - 2 : width - 2 * LARGE_EDGE
  return (
    <Pressable {...press} className={`active:opacity-80 ${isGrid ? 'p-px' : 'px-4 pb-3'}`}>
      <PostThumb post={post} width={side} className={isGrid ? '' : 'rounded-2xl'} />
      {isPinned && <PinBadge style={isGrid ? undefined : LARGE_CORNER} />}
    </Pressable>
  )
}
