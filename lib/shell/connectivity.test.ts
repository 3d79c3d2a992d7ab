import { QueryObserver } from '@tanstack/react-query'
import { AppState, type AppStateStatus } from 'react-native'

import { queryClient } from '@/lib/core/queryClient'

jest.mock('@react-native-community/netinfo', () =>
  jest.requireActual('@react-native-community/netinfo/jest/netinfo-mock.js'),
)

test('cached data is refetched after the clock was set back', async () => {
  const listen = jest.spyOn(AppState, 'addEventListener')
  jest.requireActual('@/lib/shell/connectivity')
  const comeBack = async () => {
    const states: AppStateStatus[] = ['background', 'active']
    for (const state of states) listen.mock.calls.forEach(([, tell]) => tell(state))
    await new Promise((done) => setImmediate(done))
  }
  queryClient.mount()
  const read = jest.fn(async () => 'price')
  const leave = new QueryObserver(queryClient, { queryKey: ['listing'], queryFn: read }).subscribe(
    () => {},
  )
  await read.mock.results[0]!.value

  await comeBack()
  expect(read).toHaveBeenCalledTimes(1)
  jest.spyOn(Date, 'now').mockReturnValue(Date.now() - 7 * 3_600_000)
  await comeBack()
  expect(read).toHaveBeenCalledTimes(2)
  leave()
  queryClient.unmount()
  queryClient.clear()
})
