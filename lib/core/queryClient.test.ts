import {
  InfiniteQueryObserver,
  MutationObserver,
  onlineManager,
  QueryObserver,
} from '@tanstack/react-query'
import { waitFor } from '@testing-library/react-native'

import { patchRow, queryClient, refreshInTurn, refreshUntilShown } from '@/lib/core/queryClient'

test('back online, data is refetched while one change still waits for another', async () => {
  queryClient.mount()
  const read = jest.fn(async () => 'read')
  const query = new QueryObserver(queryClient, { queryKey: ['votes'], queryFn: read, staleTime: 0 })
  const close = query.subscribe(() => {})
  await waitFor(() => expect(queryClient.isFetching()).toBe(0))
  let answer = () => {}
  const answered = new Promise<void>((resolve) => (answer = resolve))
  const change = () =>
    new MutationObserver(queryClient, {
      scope: { id: 'votes' },
      mutationFn: () => answered,
    }).mutate()
  const changes = [change(), change()]

  onlineManager.setOnline(false)
  onlineManager.setOnline(true)
  await waitFor(() => expect(read).toHaveBeenCalledTimes(2))
  answer()
  await Promise.all(changes)
  close()
  queryClient.clear()
  queryClient.unmount()
})

test('a list that is refreshed every few seconds shows each response, the newest last', async () => {
  const answers: ((read: string) => void)[] = []
  queryClient.setQueryData(['list'], 'old')
  const query = new QueryObserver(queryClient, {
    queryKey: ['list'],
    queryFn: () => new Promise<string>((resolve) => void answers.push(resolve)),
    staleTime: 0,
  })
  const close = query.subscribe(() => {})
  // It doesn't wait for another list that is still loading.
  const other = { queryKey: ['list', 'other'], queryFn: () => new Promise(() => {}) }
  void queryClient.prefetchQuery(other)
  void refreshInTurn(['list'])
  void refreshInTurn(['list'])
  answers[0]!('newer')
  await waitFor(() => expect(answers).toHaveLength(2))
  expect(query.getCurrentResult().data).toBe('newer')
  answers[1]!('newest')
  await waitFor(() => expect(query.getCurrentResult().data).toBe('newest'))
  expect(answers).toHaveLength(2)
  close()
  queryClient.clear()
})

test('after a write, a screen waits for what it shows, but not for long, and for nothing else', async () => {
  jest.useFakeTimers()
  const answers = new Map<string, () => void>()
  const closings = ['shown', 'other'].map((name) =>
    new QueryObserver(queryClient, {
      queryKey: [name],
      queryFn: () => new Promise((answer) => answers.set(name, () => answer(name))),
      initialData: '',
      staleTime: Infinity,
    }).subscribe(() => {}),
  )
  const refresh = () => {
    const done = jest.fn()
    void refreshUntilShown(['shown'], ['other']).then(done)
    return done
  }
  const answered = refresh()
  await jest.advanceTimersByTimeAsync(1000)
  expect(answered).not.toHaveBeenCalled()
  answers.get('shown')!()
  await jest.advanceTimersByTimeAsync(0)
  expect(answered).toHaveBeenCalled()

  const unanswered = refresh()
  await jest.advanceTimersByTimeAsync(3000)
  expect(unanswered).toHaveBeenCalled()
  for (const close of closings) close()
  queryClient.clear()
  jest.useRealTimers()
})

test('a changed row shows in all lists, and a deleted one in none; neither makes a list look fresh', () => {
  const [sold, kept] = [
    { id: 'a', status: 'active' },
    { id: 'b', status: 'active' },
  ]
  const list = { pages: [[sold, kept], [kept]], pageParams: [null, ['b']] }
  queryClient.setQueryData(['list'], list, { updatedAt: 1 })
  queryClient.setQueryData(['deal'], { id: 'd', listing: sold })
  queryClient.setQueryData(['kept'], kept)
  patchRow('a', { status: 'sold' })
  const shown = queryClient.getQueryData<typeof list>(['list'])!
  expect(shown.pages).toEqual([[{ id: 'a', status: 'sold' }, kept], [kept]])
  expect(shown.pages[1]).toBe(list.pages[1])
  expect(queryClient.getQueryData(['deal'])).toMatchObject({ listing: { status: 'sold' } })

  patchRow('a', null)
  expect(queryClient.getQueryData(['list'])).toMatchObject({ pages: [[kept], [kept]] })
  expect(queryClient.getQueryState(['list'])).toMatchObject({ dataUpdatedAt: 1 })
  expect(queryClient.getQueryData(['kept'])).toBe(kept)
  queryClient.clear()
})

test('a changed row stays so when the next page arrives, and hides no failure of one', async () => {
  const answers: ((rows: { id: string }[] | Promise<never>) => void)[] = []
  const list = new InfiniteQueryObserver(queryClient, {
    queryKey: ['list'],
    queryFn: () => new Promise<{ id: string }[]>((answer) => void answers.push(answer)),
    initialPageParam: 0,
    getNextPageParam: (_page, pages) => pages.length,
  })
  const close = list.subscribe(() => {})
  answers[0]!([{ id: 'a' }, { id: 'b' }])
  await waitFor(() => expect(list.getCurrentResult().isSuccess).toBe(true))
  const next = list.fetchNextPage()
  patchRow('a', null)
  patchRow('b', { name: 'new' })
  answers[1]!([{ id: 'c' }])
  await next
  expect(queryClient.getQueryData(['list'])).toMatchObject({
    pages: [[{ id: 'b', name: 'new' }], [{ id: 'c' }]],
  })

  const failed = list.fetchNextPage()
  answers[2]!(Promise.reject(new Error('offline')))
  await failed
  patchRow('b', { name: 'newer' })
  expect(list.getCurrentResult().isFetchNextPageError).toBe(true)
  close()
  queryClient.clear()
})
