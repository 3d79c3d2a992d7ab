import { PageNotice } from '@/components/core/PageNotice'

interface ListFailedProps {
  title: string
  hint?: string
  query: { refetch: () => unknown; isFetching: boolean }
}

/** In place of a list of which nothing could be read. */
export const ListFailed = ({ title, hint, query }: ListFailedProps) => (
  <PageNotice
    kind="failed"
    title={title}
    hint={hint}
    retry={query.refetch}
    isRetrying={query.isFetching}
  />
)
