import {
  consumeCollectionCompose,
  draftCollectionComposeSource,
  mergeCollectionComposeFields,
  queueCollectionCompose,
} from '@/lib/compose/collectionHandoff'
import { useSessionStore } from '@/lib/core/session/session'

jest.mock('expo-crypto', () => ({ randomUUID: jest.requireActual('node:crypto').randomUUID }))

const signIn = (id: string) =>
  useSessionStore.setState({ session: { access_token: id, user: { id } } as never })
const tag = (id: string) => ({ id, name: id, brand: null, series: null }) as never
const ITEM = { ownerId: 'me', collectionId: 'c', name: ' Robot ', catalog: null }

beforeEach(() => {
  jest.useFakeTimers()
  signIn('me')
})
afterEach(() => jest.useRealTimers())

test('an item is handed over once, to its owner, until it expires or the session ends', () => {
  const token = queueCollectionCompose(ITEM)
  expect(consumeCollectionCompose(token, 'other')).toBeNull()
  expect(consumeCollectionCompose(token, 'me')).toEqual(ITEM)
  expect(consumeCollectionCompose(token, 'me')).toBeNull()

  const late = queueCollectionCompose(ITEM)
  jest.advanceTimersByTime(5 * 60_000)
  expect(consumeCollectionCompose(late, 'me')).toBeNull()

  const voided = queueCollectionCompose(ITEM)
  signIn('other')
  expect(() => queueCollectionCompose(ITEM)).toThrow()
  signIn('me')
  expect(consumeCollectionCompose(voided, 'me')).toBeNull()
})

test('when too many items are waiting, the oldest is dropped', () => {
  const tokens = Array.from({ length: 21 }, () => queueCollectionCompose(ITEM))
  expect(consumeCollectionCompose(tokens[0]!, 'me')).toBeNull()
  expect(consumeCollectionCompose(tokens[1]!, 'me')).toEqual(ITEM)
})

test('an item is added to a form as a tag, or as its name if the catalog lacks it', () => {
  const { catalog: _, ...collectionSource } = ITEM
  const form = { caption: 'Hi', tags: [] }
  expect(mergeCollectionComposeFields(form, ITEM)).toEqual({
    caption: 'Hi\n\nRobot',
    tags: [],
    collectionSource,
  })
  const named = { caption: 'My\n Robot', tags: [] }
  expect(mergeCollectionComposeFields(named, ITEM)).toMatchObject(named)
  const tagged = { ...ITEM, catalog: tag('x') }
  expect(mergeCollectionComposeFields(form, tagged)).toMatchObject({ ...form, tags: [{ id: 'x' }] })

  const full = { caption: 'x'.repeat(1994), tags: ['a', 'b', 'c', 'd', 'e', 'f'].map(tag) }
  expect(mergeCollectionComposeFields(full, tagged)).toBe('tagLimit')
  expect(mergeCollectionComposeFields(full, ITEM)).toBe('captionLimit')
})

test("a draft's item counts for its owner only", () => {
  const draft = { ownerId: 'me', collectionSource: ITEM }
  expect(draftCollectionComposeSource(draft, 'me')).toBe(ITEM)
  expect(draftCollectionComposeSource(draft, 'other')).toBeNull()
  expect(draftCollectionComposeSource({ ...draft, ownerId: undefined }, 'me')).toBeNull()
})
