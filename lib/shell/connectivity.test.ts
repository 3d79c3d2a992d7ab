import { notifyManager, QueryObserver } from '@tanstack/react-query'
import { waitFor } from '@testing-library/react-native'
import { AppState } from 'react-native'

import { listView } from '@/lib/core/lists/pagedList'
import { queryClient } from '@/lib/core/queryClient'

jest.mock('@react-native-community/netinfo', () => ({ addEventListener: jest.fn() }))

const listen = jest.spyOn(AppState, 'addEventListener')
jest.requireActual('@/lib/shell/connectivity')

function comeBack() {
  const change = listen.mock.calls.find(([type]) => type === 'change')![1]
  change('background')
  change('active')
}
afterEach(() => queryClient.clear())

test('a read that got stuck when the phone went to sleep is made anew when it wakes', async () => {
  let fail = () => {}
  const stuck = new Promise(
    (_, reject) => (fail = () => reject(new TypeError('Network request timed out'))),
  )
  const read = jest.fn().mockReturnValueOnce(stuck).mockResolvedValue('A post')
  const post = new QueryObserver(queryClient, {
    queryKey: ['post'],
    queryFn: read,
    refetchOnWindowFocus: false,
  })
  const shown: string[] = []
  const stop = post.subscribe(
    // Like React, which renders only the last of several changes at once.
    notifyManager.batchCalls(() => void shown.push(listView(post.getCurrentResult()))),
  )
  comeBack()
  comeBack()
  fail()
  await waitFor(() => expect(post.getCurrentResult().data).toBe('A post'))
  expect(read).toHaveBeenCalledTimes(2)
  expect(shown).not.toContain('failed')
  stop()
})

test('a read that is cancelled after the return is not made anew', async () => {
  const read = jest.fn(() => new Promise(() => {}))
  const stop = new QueryObserver(queryClient, { queryKey: ['post'], queryFn: read }).subscribe(
    () => {},
  )
  comeBack()
  await queryClient.cancelQueries()
  await new Promise((resolve) => setTimeout(resolve))
  expect(read).toHaveBeenCalledTimes(1)
  stop()
})
