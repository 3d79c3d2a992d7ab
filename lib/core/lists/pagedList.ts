import type { QueryKey, UseInfiniteQueryResult } from '@tanstack/react-query'

import { queryClient } from '@/lib/core/queryClient'
import type { FeedData } from '@/lib/post/postRecords'

type ListState = Pick<
  UseInfiniteQueryResult,
  'isError' | 'isFetchNextPageError' | 'isRefetching' | 'isPending' | 'isPaused'
>

/**
 * Whether a paged list has to show a failure in place of its posts. A later page that failed leaves
 * the others. Offline, the first page waits for the network, and the reader should know.
 */
export const hasListFailed = (list: ListState) =>
  list.isError ? !list.isFetchNextPageError && !list.isRefetching : list.isPending && list.isPaused

type NextPage = Pick<
  UseInfiniteQueryResult,
  'hasNextPage' | 'isFetchingNextPage' | 'isError' | 'fetchNextPage'
>

/** For the end of a list. After a failure it is the reader who tries again, not the list. */
export function fetchNextPageOnce(list: NextPage): void {
  if (!list.hasNextPage || list.isFetchingNextPage || list.isError) return
  void list.fetchNextPage()
}

/** Forgets all pages but the first, so that a refresh reads only that one. */
export function cutToFirstPage(queryKey: QueryKey): void {
  queryClient.setQueryData<Pick<FeedData, 'pages' | 'pageParams'>>(
    queryKey,
    (data) => data && { pages: data.pages.slice(0, 1), pageParams: data.pageParams.slice(0, 1) },
  )
}
