import type { FlashListRef } from '@shopify/flash-list'
import { useScrollToTop } from 'expo-router'
import { useEffect, useRef } from 'react'
import { View } from 'react-native'

import { SlidingBar } from '@/components/core/lists/SlidingBar'
import { FeedHeader } from '@/components/feed/FeedHeader'
import { FeedList } from '@/components/feed/FeedList'
import { FeedTabBar } from '@/components/feed/FeedTabBar'
import { PostDialogs } from '@/components/post/PostDialogs'
import { useSlidingHeader } from '@/lib/core/lists/slidingHeader'
import { useGuestMode } from '@/lib/core/session/session'
import { useInsets } from '@/lib/core/theme'
import { useFeedView } from '@/lib/feed/homeFeed'
import { useHomeGuide } from '@/lib/feed/homeGuide'
import { prefetchOwnSortedIds } from '@/lib/post/pinning'
import { usePostDialogs } from '@/lib/post/postDialogs'
import type { PostRecord } from '@/lib/post/postRecords'
import { usePublicAuthAction } from '@/lib/shell/publicAuthAction'

const HEADER_HEIGHT = 95

/** The home screen: the community's posts, under a header that hides on scrolling down. */
export function Feed() {
  const { isMemberReady, memberUid } = useGuestMode()
  const view = useFeedView()
  const dialogs = usePostDialogs()
  // Prefetched, so that a card's menu knows at once whether a post is pinned.
  useEffect(() => void prefetchOwnSortedIds(memberUid), [memberUid])
  const signInFirst = usePublicAuthAction()
  const header = useSlidingHeader(useInsets().top + HEADER_HEIGHT)
  const guide = useHomeGuide(isMemberReady, header.listNearTop)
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
      <FeedList
        ref={listRef}
        view={view}
        header={header}
        guide={guide}
        dialogActions={dialogs.actions}
        onGoFollow={showFollowing}
      />
      <PostDialogs {...dialogs} />
    </View>
  )
}
