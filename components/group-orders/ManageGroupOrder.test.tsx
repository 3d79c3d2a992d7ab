import { onlineManager } from '@tanstack/react-query'
import { act, fireEvent, render, screen } from '@testing-library/react-native'

import { ManageGroupOrder } from '@/components/group-orders/ManageGroupOrder'
import { QueryWrapper, signIn } from '@/dev/testing/phone'
import { queryClient } from '@/lib/core/queryClient'
import { i18n } from '@/lib/core/texts/i18n'
import type { Member } from '@/supabase/tests/members'

jest.mock('@/lib/core/backend/supabase', () => ({}))
jest.mock('@shopify/flash-list', () => ({ FlashList: () => null }))
jest.mock('expo-router', () => ({
  useIsFocused: () => true,
  useLocalSearchParams: () => ({ id: 'order' }),
  useNavigation: () => ({}),
  useRouter: () => ({}),
}))

beforeAll(() => {
  onlineManager.setOnline(false)
  signIn({ id: 'me' } as Member)
})
afterAll(() => {
  queryClient.clear()
  onlineManager.setOnline(true)
})

test('what an organizer types stays when the order closes meanwhile', async () => {
  jest.useFakeTimers()
  const close_at = new Date(Date.now() + 20_000).toISOString()
  const showOrder = (status: string) =>
    queryClient.setQueryData(['group-order', 'order'], { organizer_id: 'me', status, close_at })
  showOrder('open')
  render(<ManageGroupOrder />, { wrapper: QueryWrapper })
  fireEvent.press(screen.getByText(i18n.t('groupbuy:manage.bar.edit')))
  const delivery = i18n.t('groupbuy:manage.edit.deliveryPlaceholder')
  fireEvent.changeText(screen.getByPlaceholderText(delivery), 'In March')

  const expectKept = () => {
    const hidden = { includeHiddenElements: true }
    expect(screen.getByText(i18n.t('groupbuy:manage.bar.reopen'), hidden)).toBeTruthy()
    expect(screen.getByPlaceholderText(delivery)).toHaveProp('value', 'In March')
  }
  act(() => jest.advanceTimersByTime(30_000))
  expectKept()
  // The backend closes the order a little later.
  await act(async () => void showOrder('closed'))
  expectKept()
})
