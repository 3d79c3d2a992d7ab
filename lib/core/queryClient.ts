import { notifyManager, QueryClient, type Query, type QueryKey } from '@tanstack/react-query'

import { mapRecords, type Fields } from '@/lib/core/records'
import { withTimeout } from '@/lib/core/withTimeout'

// By default, components are notified of a change by a timer, so that a tapped heart would change
// one frame late.
notifyManager.setScheduler(queueMicrotask)

export const queryClient = new QueryClient({
  defaultOptions: {
    queries: { staleTime: 30_000, retry: 0 },
    // Makes writes fail at once while offline. By default they would wait for the connection, and a
    // bid would be sent minutes later.
    mutations: { networkMode: 'always' },
  },
})

// By default, a return to the app or the network refetches nothing until all mutations that wait in a
// `scope` are done.
queryClient.resumePausedMutations = async () =>
  void queryClient.getMutationCache().resumePausedMutations()

/**
 * Invalidates all queries under these keys. Those of open screens, also covered ones, are refetched
 * at once, the others when they are used again.
 */
export const refreshQueries = (...queryKeys: readonly QueryKey[]) =>
  Promise.all(queryKeys.map((queryKey) => queryClient.invalidateQueries({ queryKey })))

/**
 * Like `refreshQueries`, for what may happen every few seconds. Requests that are running aren't dropped,
 * but followed by new ones: on a slow line, the data would otherwise never arrive.
 * Not for prices and messages: a request that got stuck delays them by up to half a minute.
 */
export const refreshInTurn = (...queryKeys: readonly QueryKey[]) =>
  Promise.all(
    queryKeys
      .flatMap((queryKey) => queryClient.getQueryCache().findAll({ queryKey }))
      .map(async (query) => {
        await query.promise?.catch(() => {})
        const predicate = (each: Query) => each === query
        await queryClient.invalidateQueries({ predicate }, { cancelRefetch: false })
      }),
  )

/** How long a member waits for the read that shows what they have just changed. */
const SHOWN_WITHIN_MS = 3000

/**
 * `refreshQueries` for a mutation to return after its write. The mutation stays pending until the queries
 * under the first key show the result, so that no button offers what was just done. It doesn't wait for
 * the others, nor for long: the write is stored, even if the refetch gets no response.
 */
export function refreshUntilShown(shown: QueryKey, ...others: QueryKey[]): Promise<unknown> {
  const refetch = refreshQueries(shown)
  void refreshQueries(...others)
  return withTimeout(refetch, SHOWN_WITHIN_MS, () => {})
}

/**
 * Changes the data of all queries under a key, but keeps its age: stale data is still refetched. If a
 * paginated list is loading, the change is made again when the response arrives, which may be older. Even
 * the response for the next page replaces the pages before it, by those from when its request began.
 */
export function patchQueries<Data>(
  queryKey: QueryKey,
  change: (data: Data | undefined) => Data | undefined,
): void {
  const patch = (query: Query) => {
    const { dataUpdatedAt, isInvalidated, status, error } = query.state
    const data = change(query.state.data as Data | undefined)
    if (data === undefined) return
    query.setData(data, { updatedAt: dataUpdatedAt, manual: true })
    // Otherwise, a list whose next page failed would neither load it nor offer a retry.
    if (status === 'error') query.setState({ status, error })
    if (isInvalidated) query.invalidate()
  }
  notifyManager.batch(() => {
    for (const query of queryClient.getQueryCache().findAll({ queryKey })) {
      if (query.state.fetchStatus === 'fetching' && 'getNextPageParam' in query.options) {
        query.promise?.then(
          () => patch(query),
          () => {},
        )
      }
      patch(query)
    }
  })
}

/** Changes rows wherever the queries under a key hold them, also nested ones; null removes a row. */
export function patchRows(queryKey: QueryKey, change: (row: Fields) => Fields | null): void {
  patchQueries<unknown>(queryKey, (data) => {
    const patched = mapRecords(data, change)
    return patched === data ? undefined : patched
  })
}

/**
 * Changes some fields of a stored row wherever it is cached, so that they show before the refetch; null
 * removes the row from its lists. Its id is a UUID, so no other row has the same.
 */
export const patchRow = (id: string, changes: Fields | null): void =>
  patchRows([], (row) => (row.id === id ? changes && { ...row, ...changes } : row))
