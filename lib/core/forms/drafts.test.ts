import type AsyncStorage from '@react-native-async-storage/async-storage'

import {
  clearAllDrafts,
  draftKey,
  loadChatDraft,
  loadDraft,
  saveChatDraft,
  saveDraft,
} from '@/lib/core/forms/drafts'

const storage = jest.requireMock<typeof AsyncStorage>('@react-native-async-storage/async-storage')
beforeEach(() => storage.clear())

test('a draft comes back as it was left', async () => {
  expect(await loadDraft('post', 'mei')).toBeNull()
  const saved = await saveDraft('post', 'mei', { caption: '#ガンプラ' })
  expect(await loadDraft('post', 'mei')).toEqual(saved)
  expect(await loadDraft('listing', 'mei')).toBeNull()
})

test.each(['{', 'null', '[]', '{"savedAt":"today"}'])(
  '%s is no draft, and makes a strict read fail',
  async (stored) => {
    await storage.setItem(draftKey('post', 'mei'), stored)
    expect(await loadDraft('post', 'mei')).toBeNull()
    await expect(loadDraft('post', 'mei', true)).rejects.toThrow()
  },
)

test('a conversation keeps its unsent text, and forgets a blank one', async () => {
  const sending = { sendKey: 'one', text: 'hi' }
  await saveChatDraft('mei', 'room', { text: ' hi ', sending })
  expect(await loadChatDraft('mei', 'room')).toMatchObject({ text: ' hi ', sending })
  await saveChatDraft('mei', 'room', { text: ' \n' })
  expect(await loadChatDraft('mei', 'room')).toBeNull()
})

test('all drafts of a member are deleted, and nobody else’s', async () => {
  await saveDraft('post', 'mei', {})
  await saveChatDraft('mei', 'room', { text: 'hi' })
  await saveDraft('post', 'meiko', {})
  await clearAllDrafts('mei')
  expect(await storage.getAllKeys()).toEqual([draftKey('post', 'meiko')])
})
