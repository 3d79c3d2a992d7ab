import { secureStorage } from '@/lib/core/session/secureStorage'

const mockStore = new Map<string, string>()
const mockFailing = new Set<string>()

jest.mock('expo-secure-store', () => ({
  getItemAsync: async (key: string) => mockStore.get(key) ?? null,
  setItemAsync: async (key: string, value: string) => {
    if (mockFailing.has(key)) throw new Error(`cannot write ${key}`)
    mockStore.set(key, value)
  },
  deleteItemAsync: async (key: string) => {
    if (mockFailing.has(key)) throw new Error(`cannot delete ${key}`)
    mockStore.delete(key)
  },
}))

beforeEach(() => {
  mockStore.clear()
  mockFailing.clear()
})

const stored = () => Object.fromEntries(mockStore)
const bytes = (text: string | undefined) => Buffer.byteLength(text ?? '')

test.each([
  ['the empty text', '', [0]],
  ['a full chunk', 'a'.repeat(2000), [2000]],
  ['one byte more', 'a'.repeat(2001), [2000, 1]],
  ['a three-byte character across the limit', 'a'.repeat(1999) + '櫃', [1999, 3]],
  ['a four-byte character across the limit', 'a'.repeat(1997) + '🤖🤖', [1997, 8]],
])('stores %s in chunks that end between characters', async (_name, value, sizes) => {
  await secureStorage.setItem('K', value)

  expect(mockStore.get('K__n')).toBe(String(sizes.length))
  expect(sizes.map((_, index) => bytes(mockStore.get(`K.${index}`)))).toEqual(sizes)
  expect(await secureStorage.getItem('K')).toBe(value)
})

test('a shorter value leaves nothing of the longer one or of the old layout behind', async () => {
  mockStore.set('K', 'stored whole')
  await secureStorage.setItem('K', 'a'.repeat(9000))
  await secureStorage.setItem('K', 'b'.repeat(5000))

  expect(Object.keys(stored()).sort()).toEqual(['K.0', 'K.1', 'K.2', 'K__n'])
  expect(await secureStorage.getItem('K')).toBe('b'.repeat(5000))
})

test.each([
  ['a value that was stored without chunks', { K: 'old' }, 'old'],
  ['nothing', {}, null],
  ['a value with a missing chunk', { K__n: '2', 'K.0': 'half' }, null],
  ['a count of zero', { K__n: '0' }, ''],
])('reads %s', async (_name, entries, expected) => {
  for (const [key, value] of Object.entries(entries)) mockStore.set(key, value)
  expect(await secureStorage.getItem('K')).toBe(expected)
})

test('a failed write of a chunk fails the call, a failed deletion does not', async () => {
  await secureStorage.setItem('K', 'a'.repeat(4001))
  mockFailing.add('K.2')
  await expect(secureStorage.setItem('K', 'short')).resolves.toBeUndefined()
  await expect(secureStorage.setItem('K', 'a'.repeat(4001))).rejects.toThrow('cannot write K.2')
})

test('removing tries every entry and then reports the first failure', async () => {
  await secureStorage.setItem('K', 'a'.repeat(4001))
  mockFailing.add('K.1').add('K__n')

  await expect(secureStorage.removeItem('K')).rejects.toThrow('cannot delete K.1')
  expect(Object.keys(stored()).sort()).toEqual(['K.1', 'K__n'])

  mockFailing.clear()
  await secureStorage.removeItem('K')
  expect(stored()).toEqual({})
})
