import type { ListRenderItem } from '@shopify/flash-list'
import type { ReactElement } from 'react'
import { useTranslation } from 'react-i18next'
import { Text, View } from 'react-native'

import { Button } from '@/components/core/Button'
import { EmptyState } from '@/components/core/EmptyState'
import { ListSkeleton } from '@/components/core/Skeleton'
import { Spinner } from '@/components/core/Spinner'
import { ListUnderHeader, UnderHeader } from '@/components/core/lists/ListUnderHeader'
import type { SlidingHeader } from '@/lib/core/lists/slidingHeader'

interface ResultQuery<Row> {
  data: Row[] | undefined
  isPending: boolean
  isPaused: boolean
  isError: boolean
  isFetching: boolean
  isRefetching: boolean
  refetch: () => unknown
}

interface Pagination {
  hasNextPage: boolean
  isError: boolean
  isFetching: boolean
  isFetchingNextPage: boolean
  isFetchNextPageError: boolean
  fetchNextPage: () => unknown
  refetch: () => unknown
}

interface ResultListProps<Row> {
  header: SlidingHeader
  query: ResultQuery<Row>
  /** For guests, who get the results page by page; they may also try again after a failure. */
  pagination: Pagination | null
  renderItem: ListRenderItem<Row>
  empty: ReactElement
  footer?: ReactElement
}

/** Rows that a search found, with what shows while there are none. */
export function ResultList<Row extends { id: string }>({
  header,
  query,
  pagination,
  renderItem,
  empty,
  footer,
}: ResultListProps<Row>) {
  const isOffline = query.isPending && query.isPaused

  if (isOffline || (query.isError && !(pagination && query.data?.length))) {
    return (
      <UnderHeader header={header}>
        <ListError retry={pagination && query.refetch} disabled={query.isFetching} />
      </UnderHeader>
    )
  }
  if (query.isPending) {
    return (
      <UnderHeader header={header}>
        <ListSkeleton />
      </UnderHeader>
    )
  }
  return (
    <ListUnderHeader
      header={header}
      data={query.data}
      renderItem={renderItem}
      ListEmptyComponent={empty}
      ListFooterComponent={
        <>
          <PublicListFooter pagination={pagination} />
          {footer}
        </>
      }
      onEndReachedThreshold={0.5}
      onEndReached={() => {
        if (pagination?.hasNextPage && !pagination.isFetching && !pagination.isError) {
          void pagination.fetchNextPage()
        }
      }}
      refreshing={query.isRefetching}
      onRefresh={() => void query.refetch()}
    />
  )
}

interface ListErrorProps {
  retry: (() => unknown) | null
  disabled: boolean
}

function ListError({ retry, disabled }: ListErrorProps) {
  const { t } = useTranslation(['discover', 'common'])
  return (
    <EmptyState
      emoji="⚠️"
      title={t('searchFailed.title')}
      hint={t('searchFailed.hint')}
      action={
        retry && (
          <Button
            variant="secondary"
            label={t('common:action.retry')}
            disabled={disabled}
            onPress={() => retry()}
          />
        )
      }
    />
  )
}

function PublicListFooter({ pagination }: { pagination: Pagination | null }) {
  const { t } = useTranslation()
  if (!pagination) return null
  const { isFetching, isFetchNextPageError, fetchNextPage, refetch } = pagination
  if (pagination.isFetchingNextPage) {
    return (
      <View className="py-6">
        <Spinner />
      </View>
    )
  }
  if (!pagination.isError && !pagination.hasNextPage) return null
  return (
    <View className="items-center gap-3 px-4 py-6">
      {pagination.isError && (
        <Text className="text-center text-sm text-muted">{t('error.networkRetry')}</Text>
      )}
      <Button
        variant="secondary"
        size="sm"
        label={t(pagination.isError ? 'action.retry' : 'action.loadMore')}
        disabled={isFetching}
        onPress={() => (pagination.isError && !isFetchNextPageError ? refetch() : fetchNextPage())}
      />
    </View>
  )
}
