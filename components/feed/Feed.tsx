import type { FlashListRef, ListRenderItem } from '@shopify/flash-list'
import { useScrollToTop } from 'expo-router'
import { useEffect, useRef } from 'react'
import { useTranslation } from 'react-i18next'
import { View } from 'react-native'

import { EmptyState } from '@/components/core/EmptyState'
import { usePagedRows } from '@/components/core/lists/pagedRows'
import { FeedSkeleton } from '@/components/core/Skeleton'
import { FeedCard } from '@/components/feed/FeedCard'
import { FeedHeader } from '@/components/feed/FeedHeader'
import { FeedTabBar } from '@/components/feed/FeedTabBar'
import { HomeGuideSlot } from '@/components/feed/HomeGuideSlot'
import { ListUnderHeader } from '@/components/core/lists/ListUnderHeader'
import { PostDialogs } from '@/components/post/PostDialogs'
import { SlidingBar } from '@/components/core/lists/SlidingBar'
import { SuggestedFollows } from '@/components/feed/SuggestedFollows'
import { useGuestMode } from '@/lib/core/session'
import { useInsets } from '@/lib/core/theme'
import { useContentWidth } from '@/lib/core/wideWindow'
import { isPlainPicture } from '@/lib/core/media/carouselMedia'
import { useChipHint } from '@/lib/feed/guideHints'
import { useFeedActions } from '@/lib/feed/feedActions'
import { useFeedView, useHomeFeed, usePicturesAhead } from '@/lib/feed/homeFeed'
import { useHomeGuide } from '@/lib/feed/homeGuide'
import { prefetchOwnSortedIds } from '@/lib/post/pinning'
import { usePostDialogs } from '@/lib/post/postDialogs'
import type { PostRecord } from '@/lib/post/postRecords'
import { useSlidingHeader } from '@/lib/core/lists/slidingHeader'
import { usePublicAuthAction } from '@/lib/shell/publicAuthAction'

const HEADER_HEIGHT = 92
/** Cards are often taller than the window: what counts is how much of it one takes. */
const VISIBLE = { viewAreaCoveragePercentThreshold: 40 }

const CardSeparator = () => <View className="h-px bg-accent" />

/** The home screen: posts of the community under a header that makes room for them. */
export function Feed() {
  const { t } = useTranslation('feed')
  const { isMemberReady, memberUid } = useGuestMode()
  const view = useFeedView()
  const { posts, source, refresh } = useHomeFeed(view)
  const { actions, likePendingId } = useFeedActions()
  const dialogs = usePostDialogs()
  // A card's menu can then tell pinned posts at once.
  useEffect(() => void prefetchOwnSortedIds(memberUid), [memberUid])
  const signInFirst = usePublicAuthAction()
  const header = useSlidingHeader(useInsets().top + HEADER_HEIGHT)
  const guide = useHomeGuide(isMemberReady, header.listNearTop)
  const { hintPostId, onViewableItemsChanged, onDismissCategoryHint } = useChipHint(
    guide.showChipHint,
  )
  const fetchPicturesAfter = usePicturesAhead(posts)
  const cardW = useContentWidth()
  const listRef = useRef<FlashListRef<PostRecord>>(null)
  useScrollToTop(listRef)

  const toTop = () => {
    listRef.current?.scrollToOffset({ offset: 0, animated: false })
    header.show()
  }
  const showFollowing = () => {
    view.showFollowing()
    toTop()
  }

  const renderCard: ListRenderItem<PostRecord> = ({ item, extraData }) => (
    <FeedCard
      item={item}
      uid={memberUid}
      cardW={cardW}
      likePending={extraData.likePendingId === item.id}
      showCategoryHint={extraData.hintPostId === item.id}
      onDismissCategoryHint={onDismissCategoryHint}
      {...actions}
      {...dialogs.actions}
    />
  )
  const list = usePagedRows({
    query: source,
    rows: posts,
    header: view.tab === 'explore' ? <HomeGuideSlot {...guide} onGoFollow={showFollowing} /> : null,
    empty:
      memberUid && view.tab === 'following' ? (
        <SuggestedFollows />
      ) : (
        <EmptyState title={t('empty.title')} hint={t('empty.hint')} />
      ),
    failed: { title: t('loadFailed.title'), hint: t('loadFailed.hint') },
    retryMore: t('loadMoreFailed'),
    loading: <FeedSkeleton />,
    onRefresh: refresh,
  })

  return (
    <View className="flex-1 bg-paper">
      <SlidingBar header={header} className="bg-surface">
        <FeedHeader />
        <FeedTabBar
          selected={view.selected}
          latestSort={view.latestSort}
          onExplore={() => {
            view.showExplore()
            toTop()
          }}
          onFollowing={() => signInFirst('/(tabs)', showFollowing)}
          onLatest={(by) => {
            view.showLatest(by)
            toTop()
          }}
        />
      </SlidingBar>
      <ListUnderHeader
        {...list}
        ref={listRef}
        header={header}
        renderItem={renderCard}
        getItemType={(post) => (isPlainPicture(post) ? 'picture' : 'media')}
        extraData={{ likePendingId, hintPostId }}
        ItemSeparatorComponent={CardSeparator}
        viewabilityConfig={VISIBLE}
        // The list keeps the first one it is given; both of these read what is current.
        onViewableItemsChanged={(change) => {
          onViewableItemsChanged(change)
          fetchPicturesAfter(change.viewableItems)
        }}
        onEndReachedThreshold={1.5}
      />
      <PostDialogs {...dialogs} />
    </View>
  )
}
