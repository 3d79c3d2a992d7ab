import { useTranslation } from 'react-i18next'
import { Text, View } from 'react-native'

import { Button } from '@/components/core/Button'
import { EmptyState } from '@/components/core/EmptyState'
import { UnderHeader } from '@/components/core/lists/ListUnderHeader'
import { LeaderboardStrip } from '@/components/feed/LeaderboardStrip'
import { PostsGrid, PostsGridSkeleton } from '@/components/feed/PostsGrid'
import { SalePostsStripHeader } from '@/components/feed/SalePostsStripHeader'
import { useCategories } from '@/lib/core/categories/categoryStore'
import type { SlidingHeader } from '@/lib/core/lists/slidingHeader'
import { useReturnToTop } from '@/lib/core/screens/screenVisibility'
import { useGuestMode } from '@/lib/core/session/session'
import type { DiscoverControls } from '@/lib/feed/discoverControls'
import type { DiscoverResults } from '@/lib/feed/discoverQueries'
import { gridTiles, shouldInterleaveBotTiles } from '@/lib/feed/news'

interface PostResultsProps {
  header: SlidingHeader
  discover: DiscoverControls
  results: DiscoverResults
}

/** The posts that Discover found, under the posts for sale or the leaderboard. */
export function PostResults({ header, discover, results }: PostResultsProps) {
  const { t } = useTranslation('discover')
  const { isMemberReady } = useGuestMode()
  const { mode, searchTerm, sort, cat, scale } = discover
  const { postsQ, botTilesQ, salePostsQ } = results
  useReturnToTop(header.listNearTop, results.refreshOnReturn)

  if (discover.pendingCategory) {
    return (
      <UnderHeader header={header}>
        {discover.pendingStatus === 'error' ? (
          <CategoryFailed onShowAll={discover.showAllPosts} />
        ) : (
          <PostsGridSkeleton />
        )}
      </UnderHeader>
    )
  }

  function renderTop() {
    if (mode === 'both') {
      return <SalePostsStripHeader salePostsQ={salePostsQ} searchTerm={searchTerm} />
    }
    return isMemberReady && !searchTerm && !cat ? <LeaderboardStrip /> : null
  }
  const hasNews = shouldInterleaveBotTiles({ wantPosts: true, ...discover })
  return (
    <PostsGrid
      // The key mounts a new list for other results, so that they start at the top.
      key={[mode, searchTerm, sort, cat, scale].join()}
      under={header}
      query={postsQ}
      rows={gridTiles(postsQ.data?.pages ?? [], (hasNews && botTilesQ.data) || [])}
      header={renderTop()}
      empty={<NoPosts discover={discover} />}
      failed={{ title: t('loadFailed.title'), hint: t('loadFailed.hint') }}
      onRefresh={results.refreshPosts}
    />
  )
}

function NoPosts({
  discover: { mode, searchTerm, cat, scale, changeCat },
}: Pick<PostResultsProps, 'discover'>) {
  const { t } = useTranslation('discover')
  const isPlain = mode === 'both'
  if (cat && !searchTerm && !scale) {
    const clear = (
      <Button
        variant="secondary"
        label={t('guide.clearCategory')}
        onPress={() => changeCat(null)}
      />
    )
    if (!isPlain) return <EmptyState title={t('guide.noPosts')} action={clear} />
    return (
      <View className="items-center gap-3">
        <PlainLine text={t('guide.noPosts')} />
        {clear}
      </View>
    )
  }
  if (isPlain) return <PlainLine text={t(searchTerm ? 'empty.bothSearch' : 'empty.bothNone')} />
  return searchTerm ? (
    <EmptyState title={t('empty.postsSearch')} hint={t('empty.postsSearchHint')} />
  ) : (
    <EmptyState title={t('empty.postsNone')} hint={t('empty.postsNoneHint')} />
  )
}

const PlainLine = ({ text }: { text: string }) => (
  <Text className="px-4 py-6 text-center text-sm text-muted">{text}</Text>
)

function CategoryFailed({ onShowAll }: { onShowAll: () => void }) {
  const { t } = useTranslation(['discover', 'common'])
  const { reload } = useCategories()
  return (
    <EmptyState
      emoji="⚠️"
      title={t('guide.categoryLoadFailed')}
      action={
        <View className="flex-row flex-wrap justify-center gap-2">
          <Button variant="secondary" label={t('common:action.retry')} onPress={reload} />
          <Button variant="ghost" label={t('guide.viewAllPosts')} onPress={onShowAll} />
        </View>
      }
    />
  )
}
