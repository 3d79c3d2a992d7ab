import { onlineManager } from '@tanstack/react-query'
import { act, render, screen } from '@testing-library/react-native'
import { RefreshControl } from 'react-native'

import { PullToRefresh } from '@/components/core/lists/PullToRefresh'

afterEach(() => onlineManager.setOnline(true))

test('the refresh indicator hides while offline, and when the refresh is over', async () => {
  let finish = () => {}
  const read = new Promise<void>((resolve) => {
    finish = resolve
  })
  render(<PullToRefresh onRefresh={() => read} />)
  const control = () => screen.UNSAFE_getByType(RefreshControl).props
  act(() => control().onRefresh!())
  expect(control().refreshing).toBe(true)
  act(() => onlineManager.setOnline(false))
  expect(control().refreshing).toBe(false)
  act(() => onlineManager.setOnline(true))
  expect(control().refreshing).toBe(true)
  await act(async () => finish())
  expect(control().refreshing).toBe(false)
})
