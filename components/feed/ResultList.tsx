import type { ListRenderItem } from '@shopify/flash-list'
import type { UseInfiniteQueryResult } from '@tanstack/react-query'
import type { ReactElement } from 'react'
import { useTranslation } from 'react-i18next'

import { ListUnderHeader } from '@/components/core/lists/ListUnderHeader'
import { usePagedRows } from '@/components/core/lists/pagedRows'
import { ListSkeleton } from '@/components/core/Skeleton'
import type { SlidingHeader } from '@/lib/core/lists/slidingHeader'

interface ResultListProps<Row> {
  header: SlidingHeader
  query: UseInfiniteQueryResult<Row[]>
  renderItem: ListRenderItem<Row>
  empty: ReactElement
  footer?: ReactElement
}

/** The rows that a search in Discover found. */
export function ResultList<Row extends { id: string }>({
  header,
  query,
  renderItem,
  ...around
}: ResultListProps<Row>) {
  const { t } = useTranslation('discover')
  const list = usePagedRows({
    query,
    rows: query.data,
    failed: { title: t('searchFailed.title'), hint: t('searchFailed.hint') },
    loading: <ListSkeleton />,
    ...around,
  })
  return <ListUnderHeader {...list} header={header} renderItem={renderItem} />
}
