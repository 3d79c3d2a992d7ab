import { act, fireEvent, render, screen, waitFor } from '@testing-library/react-native'
import { Alert } from 'react-native'

import { ReportModal } from '@/components/core/ReportModal'
import { TOS_VERSION } from '@/lib/core/addresses'
import { useSessionStore, type SessionState } from '@/lib/core/session/session'
import { i18n } from '@/lib/core/texts/i18n'
import { subscribeToast } from '@/lib/core/toast'

const mockRequest = jest.fn()
jest.mock('@/lib/core/backend/supabase', () => ({
  supabase: jest.requireActual('@supabase/supabase-js').createClient('http://backend.test', 'key', {
    auth: { persistSession: false, autoRefreshToken: false },
    global: { fetch: (...request: unknown[]) => mockRequest(...request) },
  }),
}))

const answer = (status: number, body?: object) =>
  mockRequest.mockResolvedValueOnce(new Response(body ? JSON.stringify(body) : null, { status }))
const sentRow = () => JSON.parse(mockRequest.mock.lastCall?.[1].body)

const signIn = (uid: string) =>
  useSessionStore.setState({
    loading: false,
    session: { user: { id: uid } },
    profile: { main_categories: ['figma'], tos_version: TOS_VERSION },
  } as SessionState)

const toasts: string[] = []
subscribeToast(({ message }) => toasts.push(message))
const onClose = jest.fn()
const alert = jest.spyOn(Alert, 'alert').mockImplementation()

beforeEach(() => {
  jest.clearAllMocks()
  toasts.length = 0
  signIn('member-1')
})
afterEach(() => i18n.changeLanguage('zh-Hant'))

const dialog = (visible = true) => (
  <ReportModal
    visible={visible}
    targetType="message"
    targetId="conversation-1"
    targetMessageId={71}
    onClose={onClose}
  />
)

async function report(reason: string, detail = '') {
  fireEvent.press(screen.getByText(reason))
  fireEvent.changeText(screen.getByLabelText(i18n.t('report:detailLabel')), detail)
  await act(async () => fireEvent.press(screen.getByText(i18n.t('report:submit'))))
}

test('a report stores the Chinese reason in any language, and resets the dialog', async () => {
  await i18n.changeLanguage('en')
  render(dialog())
  answer(201)
  await report('Spam or ads', '  same link everywhere  ')
  expect(sentRow()).toEqual({
    reporter_id: 'member-1',
    target_type: 'message',
    target_id: 'conversation-1',
    target_message_id: 71,
    reason: '垃圾訊息或廣告',
    detail: 'same link everywhere',
  })
  expect(onClose).toHaveBeenCalledTimes(1)
  expect(toasts).toEqual([i18n.t('report:successToast')])
  expect(screen.queryByRole('radio', { checked: true })).toBeNull()
})

test('a repeated report is not shown as a failure', async () => {
  render(dialog())
  answer(409, { code: '23505', message: 'duplicate key value' })
  await report('其他', '   ')
  expect(sentRow().detail).toBeNull()
  expect(toasts).toEqual([i18n.t('report:duplicateToast')])
  expect(alert).not.toHaveBeenCalled()
})

test('after a failure the dialog keeps what was written, even when reopened', async () => {
  render(dialog())
  answer(500, { code: 'XX000', message: 'boom' })
  await report('詐騙疑慮', 'asked for a deposit')
  expect(alert).toHaveBeenCalledWith(expect.any(String), i18n.t('common:error.noAnswer'))
  expect(onClose).not.toHaveBeenCalled()

  screen.rerender(dialog(false))
  await waitFor(() => expect(screen.toJSON()).toBeNull())
  screen.rerender(dialog())
  expect(screen.getByRole('radio', { checked: true })).toHaveTextContent('詐騙疑慮')
  expect(screen.getByDisplayValue('asked for a deposit')).toBeTruthy()
})

test('a late response does not close what was opened in the meantime', async () => {
  let reply = (_response: Response) => {}
  mockRequest.mockReturnValueOnce(new Promise((resolve) => (reply = resolve)))
  render(dialog())
  fireEvent.press(screen.getByText('其他'))
  fireEvent.press(screen.getByText(i18n.t('report:submit')))
  screen.rerender(dialog(false))
  await act(async () => reply(new Response(null, { status: 201 })))
  expect(toasts).toEqual([i18n.t('report:successToast')])
  expect(onClose).not.toHaveBeenCalled()
})

test('only the member who opened the dialog can send the report', async () => {
  render(dialog())
  fireEvent.press(screen.getByText('其他'))
  act(() => signIn('member-2'))
  await act(async () => fireEvent.press(screen.getByText(i18n.t('report:submit'))))
  expect(mockRequest).not.toHaveBeenCalled()
  expect(alert).toHaveBeenCalled()
})

test('guests never see it', () => {
  useSessionStore.setState({ session: null, profile: null })
  render(dialog())
  expect(screen.toJSON()).toBeNull()
})
