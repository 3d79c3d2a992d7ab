import { FlashList, type FlashListRef, type ListRenderItem } from '@shopify/flash-list'
import type { QueryKey, UseInfiniteQueryResult } from '@tanstack/react-query'
import { useEffect, useEffectEvent, type ReactElement, type Ref } from 'react'
import { View } from 'react-native'

import { ListFailed } from '@/components/core/lists/ListFailed'
import { ListFooter, RetryLine } from '@/components/core/lists/ListFooter'
import { OwnPull } from '@/components/core/lists/OwnPull'
import { Spinner } from '@/components/core/Spinner'
import { cutToFirstPage, fetchNextPageOnce, listEnd, listView } from '@/lib/core/lists/pagedList'
import { useInsets } from '@/lib/core/theme'

interface PagedListProps<Item> {
  ref?: Ref<FlashListRef<Item>>
  /** Its data are the rows of all pages, in one list. */
  query: UseInfiniteQueryResult<Item[]>
  /** With it, pulling down reads only the first page again, not all that were read. */
  queryKey?: QueryKey
  renderItem: ListRenderItem<Item>
  /** Tells the rows apart, if not their `id`. */
  keyOf?: (item: Item) => string
  /** Scrolls with the rows, and stays while there are none. */
  header?: ReactElement
  /** An `EmptyState`. */
  empty: ReactElement
  failed: { title: string; hint?: string }
  /** What to tap after a further page failed. */
  retryMore: string
  /** In place of the spinner of the first page: a skeleton. */
  loading?: ReactElement
  columns?: number
  /** Rows from edge to edge instead of cards with room around them. */
  flush?: boolean
  /** Further pages come when asked for, not while scrolling. */
  hasButton?: boolean
  /** Pulled down, where more than the query is to be read again. */
  onRefresh?: () => Promise<unknown>
}

/** The edges of a page, less the room that each card has around itself. */
const EDGE = 10

/** A list that is read page by page. What stands, stays: a failure only adds a line to it. */
export function PagedList<Item>({
  ref,
  query,
  queryKey,
  renderItem,
  keyOf = idOf,
  header,
  empty,
  failed,
  retryMore,
  loading,
  columns = 1,
  flush = false,
  hasButton = false,
  onRefresh,
}: PagedListProps<Item>) {
  const { bottom } = useInsets()
  const rows = query.data ?? []
  const view = listView(query)
  const end = listEnd(query)

  // Rows may be left out of a page, which says nothing about the next one.
  const isBlank = view === 'rows' && !rows.length && (end === 'more' || end === 'loading')
  const readOn = useEffectEvent(() => fetchNextPageOnce(query))
  useEffect(() => {
    if (isBlank) readOn()
  }, [isBlank, query.dataUpdatedAt])

  const instead =
    view === 'failed' ? (
      <ListFailed {...failed} query={query} />
    ) : view === 'loading' || isBlank ? (
      (loading ?? (
        <View className="py-24">
          <Spinner />
        </View>
      ))
    ) : query.hasNextPage ? null : (
      empty
    )
  const refresh = () => {
    if (queryKey) cutToFirstPage(queryKey)
    return onRefresh ? onRefresh() : query.refetch()
  }
  const edge = flush ? 0 : EDGE
  return (
    <FlashList
      ref={ref}
      data={rows}
      renderItem={
        flush ? renderItem : (row) => <View className="px-1.5 pb-3">{renderItem(row)}</View>
      }
      keyExtractor={keyOf}
      numColumns={columns}
      contentContainerStyle={{ paddingHorizontal: edge, paddingBottom: bottom + 16 }}
      ListHeaderComponent={
        <View style={{ marginHorizontal: -edge }}>
          {header}
          {query.isRefetchError ? (
            <RetryLine text={retryMore} onPress={() => void query.refetch()} />
          ) : (
            !header && !flush && <View className="h-4" />
          )}
        </View>
      }
      ListEmptyComponent={instead}
      ListFooterComponent={
        isBlank ? null : <ListFooter query={query} retryMore={retryMore} hasButton={hasButton} />
      }
      // After a refresh, the row that was on top may be anywhere: the list must not go after it.
      maintainVisibleContentPosition={{ disabled: true }}
      onEndReachedThreshold={0.5}
      onEndReached={() => !hasButton && fetchNextPageOnce(query)}
      keyboardDismissMode="on-drag"
      keyboardShouldPersistTaps="handled"
      refreshControl={<OwnPull onRefresh={refresh} />}
    />
  )
}

const idOf = (item: unknown) => (item as { id: string }).id
