import { act, fireEvent, render, screen } from '@testing-library/react-native'

import { ManageBar } from '@/components/group-orders/ManageBar'
import { i18n } from '@/lib/core/texts/i18n'
import type { GroupOrderRecord } from '@/lib/group-orders/orders'

jest.mock('@/lib/core/backend/supabase', () => ({}))

test('what an organizer types stays when the close time passes meanwhile', () => {
  jest.useFakeTimers()
  const step = { isPending: false }
  const manage = { edit: step, close: step, cancel: step, reopen: step }
  const order = { status: 'open', close_at: new Date(Date.now() + 20_000).toISOString() }
  render(
    <ManageBar order={order as GroupOrderRecord} manage={manage as never} onCancelled={() => {}} />,
  )
  fireEvent.press(screen.getByText(i18n.t('groupbuy:manage.bar.edit')))
  const delivery = i18n.t('groupbuy:manage.edit.deliveryPlaceholder')
  fireEvent.changeText(screen.getByPlaceholderText(delivery), 'In March')
  act(() => jest.advanceTimersByTime(30_000))
  const hidden = { includeHiddenElements: true }
  expect(screen.getByText(i18n.t('groupbuy:manage.bar.reopen'), hidden)).toBeTruthy()
  expect(screen.getByPlaceholderText(delivery)).toHaveProp('value', 'In March')
})
