import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { act, fireEvent, render, screen } from '@testing-library/react-native'

import { CatalogTagModal } from '@/components/core/CatalogTagModal'
import { i18n } from '@/lib/core/texts/i18n'

const mockRequest = jest.fn()
jest.mock('@/lib/core/backend/supabase', () => ({
  supabase: jest.requireActual('@supabase/supabase-js').createClient('http://backend.test', 'key', {
    auth: { persistSession: false, autoRefreshToken: false },
    global: { fetch: (...request: unknown[]) => mockRequest(...request) },
  }),
}))
const mockPush = jest.fn()
jest.mock('expo-router', () => ({ useRouter: () => ({ push: mockPush }) }))

const ITEMS = [
  { id: 'a', name: 'Black Swordsman', brand: 'figma', series: 'Second edition' },
  { id: 'b', name: 'Sea Captain', brand: 'SHF', series: null },
]
const text = i18n.getFixedT('zh-Hant', 'compose', 'tagModal')
const onToggle = jest.fn()
const onClose = jest.fn()

beforeEach(() => {
  jest.useFakeTimers()
  jest.clearAllMocks()
  mockRequest.mockImplementation(async () => new Response(JSON.stringify(ITEMS)))
})
afterEach(() => jest.useRealTimers())

async function open() {
  const cache = new QueryClient({ defaultOptions: { queries: { retry: false, gcTime: Infinity } } })
  render(
    <QueryClientProvider client={cache}>
      <CatalogTagModal visible selected={[ITEMS[1]!]} onToggle={onToggle} onClose={onClose} />
    </QueryClientProvider>,
  )
  await wait(0)
}
const wait = (ms: number) => act(() => jest.advanceTimersByTimeAsync(ms))
const type = (typed: string) =>
  fireEvent.changeText(screen.getByLabelText(text('placeholder')), typed)
const searches = () =>
  mockRequest.mock.calls.map(([, { body }]) => JSON.parse(String(body)).p_patterns?.[0])

test('it searches from two characters on, once the typing has paused', async () => {
  await open()
  for (const typed of ['航', ' ', '航海', '航海王']) type(typed)
  await wait(599)
  expect(searches()).toEqual([undefined])
  await wait(1)
  expect(searches()).toEqual([undefined, '%航海王%'])
  type('50%_')
  await wait(600)
  expect(searches().at(-1)).toBe('%50\\%\\_%')
})

test('chosen items are ticked, and every tap calls onToggle', async () => {
  await open()
  expect(screen.getByText(text('done', { count: 1 }))).toBeTruthy()
  expect(screen.getByRole('checkbox', { checked: true })).toHaveTextContent(/Sea Captain/)
  fireEvent.press(screen.getByText('Sea Captain'))
  expect(onToggle).toHaveBeenCalledWith(ITEMS[1])
})

test('a missing product is suggested on a screen of its own', async () => {
  mockRequest.mockImplementation(async () => new Response('[]'))
  await open()
  expect(screen.getByText(text('empty'))).toBeTruthy()
  fireEvent.press(screen.getByText(text('submitLink')))
  expect(onClose.mock.invocationCallOrder[0]).toBeLessThan(mockPush.mock.invocationCallOrder[0]!)
  expect(mockPush).toHaveBeenCalledWith('/catalog/submit')
})

test('a failed search says so', async () => {
  mockRequest.mockImplementation(async () => new Response('{"message":"down"}', { status: 500 }))
  await open()
  expect(screen.getByText(text('searchFailed'))).toBeTruthy()
})
