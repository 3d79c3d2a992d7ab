import { QueryClientProvider, useInfiniteQuery } from '@tanstack/react-query'
import { act, renderHook, waitFor } from '@testing-library/react-native'
import type { ReactNode } from 'react'

import { usePagedRows } from '@/components/core/lists/pagedRows'
import { queryClient } from '@/lib/core/queryClient'

/** The second page only repeats a row of the first page. */
const PAGES = [['a', 'b'], ['b'], ['c'], ['d']]

const rest = (ms: number) => new Promise((rested) => setTimeout(rested, ms))

const wrapper = ({ children }: { children: ReactNode }) => (
  <QueryClientProvider client={queryClient}>{children}</QueryClientProvider>
)

// On a slow phone, a page can arrive before the list was drawn anew.
test.each([0, 10])('at the end, pages are loaded until one adds a row (%i ms)', async (ms) => {
  const { result } = renderHook(
    () => {
      const query = useInfiniteQuery({
        queryKey: ['pages', ms],
        queryFn: async ({ pageParam }) => {
          await rest(ms)
          return PAGES[pageParam]!
        },
        initialPageParam: 0,
        getNextPageParam: (_page, pages) => (pages.length < PAGES.length ? pages.length : null),
        select: ({ pages }) => [...new Set(pages.flat())],
        gcTime: Infinity,
      })
      return usePagedRows({ query, rows: query.data, empty: <></>, failed: { title: '' } })
    },
    { wrapper },
  )
  await waitFor(() => expect(result.current.data).toEqual(['a', 'b']))
  act(() => result.current.onEndReached())
  await waitFor(() => expect(result.current.data).toEqual(['a', 'b', 'c']))
  await act(() => rest(50))
  expect(result.current.data).toEqual(['a', 'b', 'c'])
})

test('a list that takes the place of another one loads only its first page', async () => {
  const readPage = jest.fn(async (page: number) => [page, -page])
  const { result, rerender } = renderHook(
    (filter: string) => {
      const query = useInfiniteQuery({
        queryKey: ['filtered', filter],
        queryFn: ({ pageParam }) => readPage(pageParam),
        initialPageParam: 1,
        getNextPageParam: (_page, pages) => pages.length + 1,
        select: ({ pages }) => pages.flat(),
        gcTime: Infinity,
      })
      return usePagedRows({ query, rows: query.data, empty: <></>, failed: { title: '' } })
    },
    { wrapper, initialProps: 'figures' },
  )
  await waitFor(() => expect(result.current.data).toHaveLength(2))
  act(() => result.current.onEndReached())
  await waitFor(() => expect(result.current.data).toHaveLength(4))
  rerender('tanks')
  await act(() => rest(50))
  expect(result.current.data).toHaveLength(2)
})
