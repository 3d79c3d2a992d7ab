import {
  focusManager,
  QueryClientProvider,
  useInfiniteQuery,
  type InfiniteData,
} from '@tanstack/react-query'
import { act, renderHook, waitFor } from '@testing-library/react-native'
import type { ReactNode } from 'react'

import { listView, refreshFromTop, refreshNearTop, FEED_OPTIONS } from '@/lib/core/lists/pagedList'
import { queryClient } from '@/lib/core/queryClient'

const KEY = ['rows']
/** Returns a page by its number. To fail a read, tests make it throw. */
const readPage = jest.fn(async (page: number) => `page ${page}`)
let isNearTop: boolean

const wrapper = ({ children }: { children: ReactNode }) => (
  <QueryClientProvider client={queryClient}>{children}</QueryClientProvider>
)

const openList = () =>
  renderHook(
    () =>
      useInfiniteQuery({
        ...FEED_OPTIONS,
        queryKey: KEY,
        queryFn: ({ pageParam }) => readPage(pageParam),
        initialPageParam: 1,
        getNextPageParam: (_page, pages) => pages.length + 1,
        staleTime: 0,
        gcTime: Infinity,
        retry: false,
      }),
    { wrapper },
  ).result

async function openTwoPages() {
  const result = openList()
  await waitFor(() => expect(result.current.isSuccess).toBe(true))
  await act(() => result.current.fetchNextPage())
  readPage.mockClear()
  return {
    pages: () => queryClient.getQueryData<InfiniteData<string>>(KEY)?.pages,
    more: () => result.current.fetchNextPage(),
  }
}

beforeEach(() => queryClient.clear())

test('a refresh keeps only the first page, once that has been read', async () => {
  const { pages } = await openTwoPages()
  readPage.mockRejectedValueOnce(new Error('offline'))
  await act(async () => expect(await refreshFromTop(KEY)).toBe(false))
  expect(pages()).toEqual(['page 1', 'page 2'])

  readPage.mockResolvedValueOnce('new page 1')
  await act(async () => expect(await refreshFromTop(KEY)).toBe(true))
  expect(pages()).toEqual(['new page 1'])
  expect(readPage).toHaveBeenCalledTimes(2)
})

test('after a refresh, a refetch still reads all pages of the list', async () => {
  const { pages, more } = await openTwoPages()
  await act(() => refreshFromTop(KEY))
  await act(() => more())
  await act(() => queryClient.invalidateQueries({ queryKey: KEY }))
  expect(pages()).toEqual(['page 1', 'page 2'])
})

test('a list that has dropped its first page gets it back with a refresh', async () => {
  const { pages } = await openTwoPages()
  queryClient.setQueryData(KEY, { pages: ['page 2'], pageParams: [2] })
  await act(() => refreshFromTop(KEY))
  expect(pages()).toEqual(['page 1'])
})

test.each([
  ['the reader is still near the top', () => {}, ['new page 1']],
  ['they have scrolled down meanwhile', () => (isNearTop = false), ['page 1', 'page 2']],
  [
    'the list has changed meanwhile',
    () => void queryClient.setQueryData(KEY, { pages: ['liked page 1'], pageParams: [1] }),
    ['liked page 1'],
  ],
  [
    'the request fails',
    () => {
      throw new Error('offline')
    },
    ['page 1', 'page 2'],
  ],
])('a refresh that nobody asked for, when %s', async (_, meanwhile, expected) => {
  isNearTop = true
  const { pages } = await openTwoPages()
  readPage.mockImplementationOnce(async () => {
    meanwhile()
    return 'new page 1'
  })
  await act(() => refreshNearTop(KEY, () => isNearTop))
  expect(readPage).toHaveBeenCalledTimes(1)
  expect(pages()).toEqual(expected)
  expect(queryClient.getQueryState(KEY)?.status).toBe('success')
})

test('a refresh that nobody asked for does not wait for an earlier one that got stuck', async () => {
  const { pages } = await openTwoPages()
  readPage.mockReturnValueOnce(new Promise(() => {}))
  void refreshNearTop(KEY, () => true)
  await new Promise((later) => setTimeout(later, 5))
  await act(() => refreshNearTop(KEY, () => true))
  expect(pages()).toEqual(['page 1'])
})

test('returning to the app does not refetch a feed', async () => {
  await openTwoPages()
  await act(async () => {
    focusManager.setFocused(false)
    focusManager.setFocused(true)
  })
  expect(readPage).not.toHaveBeenCalled()
})

test('a failure stays visible while the list is retried', async () => {
  readPage.mockRejectedValueOnce(new Error('offline'))
  const list = openList()
  await waitFor(() => expect(listView(list.current)).toBe('failed'))
  let answer = (_page: string) => {}
  readPage.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)))
  await act(async () => void list.current.refetch())
  expect(listView(list.current)).toBe('failed')
  answer('page 1')
  await waitFor(() => expect(listView(list.current)).toBe('rows'))
})
