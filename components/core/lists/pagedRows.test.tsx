import { QueryClientProvider, useInfiniteQuery } from '@tanstack/react-query'
import { fireEvent, render, screen, waitFor } from '@testing-library/react-native'
import { Text } from 'react-native'

import { usePagedRows } from '@/components/core/lists/pagedRows'
import '@/lib/core/i18n'
import { queryClient } from '@/lib/core/queryClient'

/** Answers the rows of a page, or refuses. */
let readPage: jest.Mock<Promise<{ id: string }[]>, [page: number]>

function List() {
  const query = useInfiniteQuery({
    queryKey: ['rows'],
    queryFn: async ({ pageParam }) => {
      await new Promise((answered) => setTimeout(answered, 5))
      return readPage(pageParam)
    },
    initialPageParam: 1,
    getNextPageParam: (_page, pages) => (pages.length < 4 ? pages.length + 1 : null),
    select: ({ pages }) => pages.flat(),
    gcTime: Infinity,
  })
  const list = usePagedRows({
    query,
    rows: query.data,
    empty: <Text>empty</Text>,
    failed: { title: 'failed' },
    retryMore: 'more failed',
    loading: <Text>loading</Text>,
  })
  return (
    <>
      {list.ListHeaderComponent}
      {list.data.length
        ? list.data.map(({ id }) => <Text key={id}>{id}</Text>)
        : list.ListEmptyComponent}
      {list.ListFooterComponent}
      <Text onPress={list.onEndReached}>to the end</Text>
      <Text onPress={() => void list.onRefresh()}>pull</Text>
    </>
  )
}

const open = () =>
  render(
    <QueryClientProvider client={queryClient}>
      <List />
    </QueryClientProvider>,
  )

beforeEach(() => {
  queryClient.clear()
  readPage = jest.fn(async (page) => [{ id: `row ${page}` }])
})

test('a failure takes the place of rows only while there are none', async () => {
  readPage.mockRejectedValueOnce(new Error())
  open()
  await screen.findByText('failed')
  fireEvent.press(screen.getByText('重試'))
  await screen.findByText('row 1')

  readPage.mockRejectedValueOnce(new Error())
  fireEvent.press(screen.getByText('pull'))
  const line = await screen.findByText('more failed')
  expect(screen.getByText('row 1')).toBeTruthy()
  fireEvent.press(line)
  await waitFor(() => expect(screen.queryByText('more failed')).toBeNull())
})

test('a further page that failed is read again by a tap, not by itself', async () => {
  open()
  await screen.findByText('row 1')
  readPage.mockRejectedValueOnce(new Error())
  fireEvent.press(screen.getByText('to the end'))
  const line = await screen.findByText('more failed')
  fireEvent.press(screen.getByText('to the end'))
  await expect(screen.findByText('row 2', {}, { timeout: 50 })).rejects.toThrow()
  fireEvent.press(line)
  await screen.findByText('row 2')
})

test('pages of which no row is left are passed by', async () => {
  readPage.mockImplementation(async (page) => (page < 3 ? [] : [{ id: `row ${page}` }]))
  open()
  await screen.findByText('row 3')
  expect(readPage).toHaveBeenCalledTimes(3)
})
