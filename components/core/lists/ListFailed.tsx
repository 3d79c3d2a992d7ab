import { PageNotice } from '@/components/core/PageNotice'

interface ListFailedProps {
  title: string
  hint?: string
  query: { refetch: () => unknown; isFetching: boolean }
}

/** Shown instead of a list that couldn't be loaded. */
export const ListFailed = ({ title, hint, query }: ListFailedProps) => (
  <PageNotice
    kind="failed"
    title={title}
    hint={hint}
    retry={query.refetch}
    isRetrying={query.isFetching}
  />
)
