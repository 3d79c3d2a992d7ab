import { FlashList, type FlashListRef, type ListRenderItem } from '@shopify/flash-list'
import type { UseInfiniteQueryResult } from '@tanstack/react-query'
import type { Ref } from 'react'
import { View } from 'react-native'

import { usePagedRows, type PagedRows } from '@/components/core/lists/pagedRows'
import { PullToRefresh } from '@/components/core/lists/PullToRefresh'
import { useInsets } from '@/lib/core/theme'

interface PagedListProps<Item> extends Omit<PagedRows<Item>, 'query' | 'rows'> {
  ref?: Ref<FlashListRef<Item>>
  /** Its `data` holds the rows of all pages in one list. */
  query: UseInfiniteQueryResult<Item[]>
  /** Replaces `query.data`, for lists that add rows from elsewhere. */
  rows?: readonly Item[]
  renderItem: ListRenderItem<Item>
  /** Returns the unique key of a row. By default, its `id`. */
  keyOf?: (item: Item) => string
  columns?: number
  /** Rows from edge to edge instead of cards with room around them. */
  flush?: boolean
  /** Keeps the row in view in place while rows above it come and go. Not for lists whose order changes. */
  keepsPosition?: boolean
}

/** The horizontal padding of a page, minus the padding around each card. */
const EDGE = 10

/** A list that is loaded page by page. After a failure it keeps its rows and offers a retry. */
export function PagedList<Item>({
  ref,
  query,
  rows = query.data,
  renderItem,
  keyOf = idOf,
  columns = 1,
  flush = false,
  keepsPosition = false,
  ...paged
}: PagedListProps<Item>) {
  const { bottom } = useInsets()
  const { onRefresh, ...list } = usePagedRows({ ...paged, query, rows })
  const edge = flush ? 0 : EDGE
  return (
    <FlashList
      {...list}
      maintainVisibleContentPosition={{ disabled: !keepsPosition }}
      ref={ref}
      renderItem={
        flush ? renderItem : (row) => <View className="px-1.5 pb-3">{renderItem(row)}</View>
      }
      keyExtractor={keyOf}
      numColumns={columns}
      contentContainerStyle={{ paddingHorizontal: edge, paddingBottom: bottom + 16 }}
      ListHeaderComponent={
        <View style={{ marginHorizontal: -edge, paddingBottom: flush || paged.header ? 0 : 16 }}>
          {list.ListHeaderComponent}
        </View>
      }
      onEndReachedThreshold={0.5}
      refreshControl={<PullToRefresh onRefresh={onRefresh} />}
    />
  )
}

const idOf = (item: unknown) => (item as { id: string }).id
