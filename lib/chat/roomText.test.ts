/*
 * Runs the steps of roomText.ts against its real store, with a member signed in and a room opened
 * before each test. Most tests pass steps through `change`, which applies them in order to the one
 * shared room, and then compare the resulting text or the draft read back from AsyncStorage.
 * Saving is delayed by a timer, so tests of stored drafts wait with `settle` or trigger the save
 * another way.
 */
import AsyncStorage from '@react-native-async-storage/async-storage'
import { AppState } from 'react-native'

import type { ChatMessage } from '@/lib/chat/messages'
import {
  changeText,
  closeText,
  editBegun,
  editEnded,
  editStored,
  openText,
  replyBegun,
  roomText,
  sendingBegun,
  sendingDone,
  sendingFailed,
  typed,
} from '@/lib/chat/roomText'
import { loadChatDraft, saveChatDraft } from '@/lib/core/forms/drafts'
import { useSessionStore, type SessionState } from '@/lib/core/session/session'

jest.mock('@/lib/core/backend/supabase', () => ({}))
// Real random ids are needed: one test tells a reused send key from a new one.
jest.mock('expo-crypto', () => ({ randomUUID: jest.requireActual('node:crypto').randomUUID }))

const signIn = (id: string | null) =>
  useSessionStore.setState({ session: id ? { user: { id } } : null } as SessionState)
const message = (id: number, body = '') => ({ id, body }) as ChatMessage
const stored = async () => (await loadChatDraft('mika', 'room'))?.text ?? ''
/**
 * Longer than the 400 ms after which a changed text is saved, so a pending save has started by
 * then.
 */
const settle = () => new Promise((resolve) => setTimeout(resolve, 450))

let room = 'room'
const change = (...steps: Parameters<typeof changeText>[1][]) =>
  steps.forEach((step) => changeText(room, step))
const text = () => roomText(room)

beforeEach(async () => {
  await AsyncStorage.clear()
  // The store drops its texts only when the user id changes. Signing in as mika twice in a row
  // would keep those of the previous test.
  signIn(null)
  signIn('mika')
  room = 'room'
  // Sets `isDraftLoaded`, without which nothing typed in the room would be saved.
  await openText(room)
})

test('an edit sets aside what is being typed, and restores it whenever its response comes', () => {
  change(typed('half a thought'), editBegun(message(1, 'old')), typed('new'))
  // `editStored` compares this object by identity, so a later edit of the same message doesn't
  // match it.
  const first = text().editing!
  change(editEnded)
  expect(text().input).toBe('half a thought')

  // The late response to the first edit must change neither the field nor a second edit.
  change(editStored(first, 'new'))
  expect(text().input).toBe('half a thought')
  change(editBegun(message(1, 'new')), typed('new'), editStored(first, 'new'))
  expect(text()).toMatchObject({ input: 'new', inputBeforeEdit: 'half a thought' })
  change(editStored(text().editing!, 'new'))
  expect(text()).toMatchObject({ input: 'half a thought', editing: null })
})

test('a failed text is restored before what was typed since, with its reply', () => {
  const answered = message(7)
  change(replyBegun(answered), typed(' first '), sendingBegun, typed('second'))
  const { sendKey } = text().outgoing!
  change(sendingFailed(sendKey))
  expect(text()).toMatchObject({ input: 'first\nsecond', replyTo: answered })
  // The text was stored after all.
  change(sendingDone(sendKey))
  // The field held "first\nsecond"; the sent text and its line break are cut from the front.
  expect(text().input).toBe('second')
})

test('during an edit, a failed text is set aside', () => {
  change(typed('first'), sendingBegun, editBegun(message(1, 'old')))
  change(sendingFailed(text().outgoing!.sendKey))
  expect(text()).toMatchObject({ input: 'old', inputBeforeEdit: 'first' })
})

test('the same text is sent again with the same key, unless the field was emptied', () => {
  change(typed('hi'), sendingBegun)
  const { sendKey } = text().outgoing!
  change(sendingFailed(sendKey), sendingBegun)
  expect(text().outgoing!.sendKey).toBe(sendKey)
  // Emptying the field drops the restored text along with its key, so the next sending finds none
  // to reuse.
  change(sendingFailed(sendKey), typed(''), typed('hi'), sendingBegun)
  expect(text().outgoing!.sendKey).not.toBe(sendKey)
})

test('the stored draft includes a text that is being sent, but never that of an edit', async () => {
  change(typed('on its way'), sendingBegun, typed('next'), editBegun(message(1, 'old')))
  closeText(room)
  await settle()
  expect(await stored()).toBe('on its way\nnext')
  change(sendingDone(text().outgoing!.sendKey))
  await settle()
  expect(await stored()).toBe('next')
})

test('what was typed right before the member left the app is stored', async () => {
  change(typed('order no. 4711'))
  // Calls the listeners that were registered on import. The 400 ms timer hasn't fired yet, so the
  // draft can only come from this save.
  jest.mocked(AppState.addEventListener).mock.calls.forEach(([, tell]) => tell('background'))
  await Promise.resolve()
  expect(await stored()).toBe('order no. 4711')
})

test('a stored draft fills only an empty field; a text given on opening replaces it', async () => {
  for (const id of ['a', 'b', 'c']) await saveChatDraft('mika', id, { text: 'stored' })
  await openText('a')
  expect(roomText('a').input).toBe('stored')
  // While a message is being edited there, the room is opened again from another screen.
  changeText('a', editBegun(message(1, 'old')))
  await openText('a', 'given')
  expect(roomText('a')).toMatchObject({ input: 'given', editing: null })
  await openText('b', 'given')
  expect(roomText('b').input).toBe('given')
  // Not awaited, so that the typing happens while the draft is still loading.
  const opening = openText('c')
  changeText('c', typed('quick'))
  await opening
  expect(roomText('c').input).toBe('quick')
})

test('signing out removes the texts, even in a room that closes afterwards', async () => {
  change(typed('secret'), sendingBegun)
  const { sendKey } = text().outgoing!
  // Lets the save begun by `sendingBegun` finish, or it could write after the storage is cleared.
  await settle()
  await AsyncStorage.clear()
  signIn('haru')
  closeText(room)
  change(sendingFailed(sendKey))
  await settle()
  expect(text().input).toBe('')
  expect(await AsyncStorage.getAllKeys()).toEqual([])
})
