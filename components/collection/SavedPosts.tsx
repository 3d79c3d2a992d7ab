import { FlashList } from '@shopify/flash-list'
import type { ReactElement } from 'react'
import { useTranslation } from 'react-i18next'
import { Pressable, View } from 'react-native'

import { EmptyState } from '@/components/core/EmptyState'
import { usePagedRows } from '@/components/core/lists/pagedRows'
import { PullToRefresh } from '@/components/core/lists/PullToRefresh'
import { GridSkeleton } from '@/components/core/Skeleton'
import { PostThumb } from '@/components/post/PostThumb'
import { useGuardedPush } from '@/lib/core/screens/guardedPush'
import { useContentWidth, useDesktopColumn, useDesktopScroll } from '@/lib/core/screens/wideWindow'
import { useSavedPosts } from '@/lib/post/savedPosts'

const COLUMNS = 3
const EDGE = 12
const GAP = 6

/** A grid of the posts that the member saved. */
export function SavedPosts({ uid, header }: { uid: string; header: ReactElement }) {
  const { t } = useTranslation(['collection', 'post'])
  const push = useGuardedPush()
  const column = useDesktopColumn()
  const scrollStyle = useDesktopScroll()
  const side = Math.floor((useContentWidth() - 2 * EDGE - (COLUMNS - 1) * GAP) / COLUMNS)
  const { query, queryKey } = useSavedPosts(uid)
  const { onRefresh, ...list } = usePagedRows({
    query,
    queryKey,
    rows: query.data,
    header: <View style={{ marginHorizontal: GAP / 2 - EDGE }}>{header}</View>,
    loading: (
      <View style={{ paddingHorizontal: GAP / 2 }}>
        <GridSkeleton cellWidth={side - GAP} />
      </View>
    ),
    empty: <EmptyState title={t('empty.saved')} hint={t('empty.savedHint')} />,
    failed: { title: t('loadFailed.title'), hint: t('loadFailed.hint') },
    retryMore: t('loadFailed.retryMore'),
  })
  return (
    <FlashList
      {...list}
      numColumns={COLUMNS}
      keyExtractor={(post) => post.id}
      overrideProps={{ style: scrollStyle }}
      contentContainerStyle={{
        paddingHorizontal: EDGE - GAP / 2,
        paddingBottom: 24,
        ...column,
      }}
      onEndReachedThreshold={0.5}
      refreshControl={<PullToRefresh onRefresh={onRefresh} />}
      renderItem={({ item }) => (
        <Pressable
          accessibilityRole="button"
          accessibilityLabel={item.caption?.trim() || t('post:title')}
          onPress={() => push({ pathname: '/post/[id]', params: { id: item.id } })}
          style={{ padding: GAP / 2 }}
          className="active:opacity-70"
        >
          <PostThumb post={item} width={side} />
        </Pressable>
      )}
    />
  )
}
