import { useTranslation } from 'react-i18next'
import { Text, View } from 'react-native'

import { Button } from '@/components/core/Button'
import { EmptyState } from '@/components/core/EmptyState'
import { LoadMore } from '@/components/core/lists/ListParts'
import { LeaderboardStrip } from '@/components/feed/LeaderboardStrip'
import { UnderHeader } from '@/components/core/lists/ListUnderHeader'
import { PostsGrid, PostsGridSkeleton } from '@/components/feed/PostsGrid'
import { SalePostsStripHeader } from '@/components/feed/SalePostsStripHeader'
import { useCategories } from '@/lib/core/categoryStore'
import { useGuestMode } from '@/lib/core/session'
import type { DiscoverControls } from '@/lib/feed/discoverControls'
import type { DiscoverResults } from '@/lib/feed/discoverQueries'
import { gridTiles, shouldInterleaveBotTiles } from '@/lib/feed/news'
import { listView } from '@/lib/core/lists/pagedList'
import type { SlidingHeader } from '@/lib/core/lists/slidingHeader'

interface PostResultsProps {
  header: SlidingHeader
  discover: DiscoverControls
  results: DiscoverResults
}

/** The posts that Discover found, or what became of the search. */
export function PostResults({ header, discover, results }: PostResultsProps) {
  const { postsQ } = results
  const hasFailed = listView(postsQ) === 'failed'
  if (!discover.pendingCategory && !hasFailed && postsQ.data) {
    return <FoundPosts header={header} discover={discover} results={results} />
  }

  function renderState() {
    if (discover.pendingStatus === 'error')
      return <CategoryFailed onShowAll={discover.showAllPosts} />
    if (hasFailed) return <GridFailed postsQ={postsQ} />
    return <PostsGridSkeleton />
  }
  return <UnderHeader header={header}>{renderState()}</UnderHeader>
}

/** The grid of posts, under the posts for sale or the leaderboard. */
function FoundPosts({ header, discover, results }: PostResultsProps) {
  const { isMemberReady } = useGuestMode()
  const { mode, searchTerm, sort, cat, scale } = discover
  const { postsQ, botTilesQ, salePostsQ } = results

  const hasNews = shouldInterleaveBotTiles({ wantPosts: true, ...discover })
  const tiles = gridTiles(postsQ.data?.pages ?? [], (hasNews && botTilesQ.data) || [])

  function renderTop() {
    if (mode === 'both') {
      return <SalePostsStripHeader salePostsQ={salePostsQ} searchTerm={searchTerm} />
    }
    return isMemberReady && !searchTerm && !cat ? <LeaderboardStrip /> : null
  }
  return (
    <PostsGrid
      // Other results begin at their top.
      key={[mode, searchTerm, sort, cat, scale].join()}
      header={header}
      postsQ={postsQ}
      tiles={tiles}
      top={renderTop()}
      empty={<NoPosts discover={discover} postsQ={postsQ} />}
      onRefresh={() => {
        void postsQ.refetch()
        if (hasNews) void botTilesQ.refetch()
        if (mode === 'both') void salePostsQ.refetch()
      }}
    />
  )
}

function NoPosts({
  discover: { mode, searchTerm, cat, scale, changeCat },
  postsQ,
}: Pick<PostResultsProps, 'discover'> & Pick<DiscoverResults, 'postsQ'>) {
  const { t } = useTranslation('discover')
  const { isGuestReader } = useGuestMode()
  if (isGuestReader && postsQ.hasNextPage) return <LoadMore source={postsQ} />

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

function GridFailed({ postsQ }: Pick<DiscoverResults, 'postsQ'>) {
  const { t } = useTranslation(['discover', 'common'])
  return (
    <EmptyState
      emoji="⚠️"
      title={t('loadFailed.title')}
      hint={t('loadFailed.hint')}
      action={
        <Button
          variant="secondary"
          label={t('common:action.retry')}
          disabled={postsQ.isFetching}
          onPress={() => void postsQ.refetch()}
        />
      }
    />
  )
}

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
