import * as Crypto from 'expo-crypto'
import { AppState } from 'react-native'
import { create } from 'zustand'

import type { ChatMessage } from '@/lib/chat/messages'
import { loadChatDraft, saveChatDraft, type ChatDraft } from '@/lib/core/forms/drafts'
import { inOrder } from '@/lib/core/inOrder'
import { useSessionStore } from '@/lib/core/session/session'
import { reportBackgroundFailure } from '@/lib/core/texts/errors'

/** A text on its way to the backend. */
interface Outgoing {
  /** Identifies the message, so that the backend stores it only once. */
  sendKey: string
  text: string
  replyTo: ChatMessage | null
  /** True if it failed and is in the field again, although the backend may have stored it. */
  isRestored?: boolean
}

/** Everything that is typed in a conversation and not yet a message. */
export interface RoomText {
  input: string
  /** What was being typed when an edit began. */
  inputBeforeEdit: string
  editing: ChatMessage | null
  replyTo: ChatMessage | null
  outgoing: Outgoing | null
  /** True once the stored draft is loaded. Before that, it must not be overwritten. */
  isDraftLoaded: boolean
}

const EMPTY_TEXT: RoomText = {
  input: '',
  inputBeforeEdit: '',
  editing: null,
  replyTo: null,
  outgoing: null,
  isDraftLoaded: false,
}

type Step = (text: RoomText) => RoomText

/** Puts a failed text in front of what was typed since. */
export const restoreFailedText = (current: string, failed: string): string =>
  current.trim() ? `${failed}\n${current}` : failed

/** Removes a restored text again, if it was stored after all. */
const withoutSentText = (current: string, sent: string): string => {
  if (current.trim() === sent) return ''
  return current.startsWith(`${sent}\n`) ? current.slice(sent.length + 1) : current
}

/** Changes the text of the next message, which is set aside during an edit. */
const withOwnText = (text: RoomText, change: (own: string) => string): RoomText =>
  text.editing
    ? { ...text, inputBeforeEdit: change(text.inputBeforeEdit) }
    : { ...text, input: change(text.input) }

export const typed =
  (input: string): Step =>
  (text) => {
    // Emptying the field drops a failed text: if the same words are typed again, they are a new
    // message.
    const isDone = !text.editing && !input.trim() && text.outgoing?.isRestored
    return { ...text, input, outgoing: isDone ? null : text.outgoing }
  }

export const editEnded: Step = (text) =>
  text.editing ? { ...text, editing: null, input: text.inputBeforeEdit, inputBeforeEdit: '' } : text

export const editBegun =
  (message: ChatMessage): Step =>
  (text) => ({
    ...text,
    inputBeforeEdit: text.editing ? text.inputBeforeEdit : text.input,
    // A new object identifies this edit, even if the same message is edited again.
    editing: { ...message },
    replyTo: null,
    input: message.body,
  })

/** Ends an edit that was stored, unless another one has begun or more was typed since. */
export const editStored =
  (edited: ChatMessage, body: string): Step =>
  (text) =>
    text.editing === edited && text.input.trim() === body ? editEnded(text) : text

export const replyBegun =
  (message: ChatMessage): Step =>
  (text) => ({ ...editEnded(text), replyTo: message })

/** Ends a reply that was sent or cancelled, but not another one that was chosen meanwhile. */
export const replyEnded =
  (message: ChatMessage | null): Step =>
  (text) =>
    text.replyTo === message ? { ...text, replyTo: null } : text

/** Ends an edit or a reply, and keeps the text of the next message. */
const editAndReplyEnded: Step = (text) => ({ ...editEnded(text), replyTo: null })

export const sendingBegun: Step = (text) => {
  const body = text.input.trim()
  const earlier = text.outgoing?.text === body ? text.outgoing.sendKey : undefined
  return {
    ...text,
    input: '',
    replyTo: null,
    outgoing: { sendKey: earlier ?? Crypto.randomUUID(), text: body, replyTo: text.replyTo },
  }
}

/** `isMissing`: the message is certainly not stored, so it can be sent as a new one. */
export const sendingFailed =
  (sendKey: string, isMissing = false): Step =>
  (text) => {
    const { outgoing } = text
    if (outgoing?.sendKey !== sendKey || outgoing.isRestored) return text
    return {
      ...withOwnText(text, (own) => restoreFailedText(own, outgoing.text)),
      replyTo: text.replyTo ?? (text.editing ? null : outgoing.replyTo),
      outgoing: isMissing ? null : { ...outgoing, isRestored: true },
    }
  }

/** The message is stored, even if the response to it was lost. */
export const sendingDone =
  (sendKey: string): Step =>
  (text) => {
    const { outgoing } = text
    if (outgoing?.sendKey !== sendKey) return text
    const done = { ...text, outgoing: null }
    return outgoing.isRestored
      ? withOwnText(done, (own) => withoutSentText(own, outgoing.text))
      : done
  }

/** The draft to store on the phone. It includes a text that is being sent. */
function draftToPersist({ input, inputBeforeEdit, editing, outgoing }: RoomText): ChatDraft {
  const own = editing ? inputBeforeEdit : input
  if (!outgoing) return { text: own }
  const { sendKey, text, isRestored } = outgoing
  return { text: isRestored ? own : restoreFailedText(own, text), sending: { sendKey, text } }
}

const draftRead =
  (draft: ChatDraft | null): Step =>
  (text) => {
    if (!draft || text.input.trim() || text.editing || text.outgoing) {
      return { ...text, isDraftLoaded: true }
    }
    const { sending } = draft
    return {
      ...text,
      isDraftLoaded: true,
      input: draft.text,
      outgoing: sending ? { ...sending, replyTo: null, isRestored: true } : null,
    }
  }

// The store ---------------------------------------------------------------------------------------

const SAVE_AFTER_MS = 400

const memberId = () => useSessionStore.getState().session?.user.id

/** The texts by conversation: late responses find theirs, and two open rooms share one. */
const useTexts = create<Record<string, RoomText>>()(() => ({}))
const saves = new Map<string, ReturnType<typeof setTimeout>>()

// The texts are dropped when another member signs in, or nobody is signed in.
useSessionStore.subscribe((now, before) => {
  if (now.session?.user.id !== before.session?.user.id) useTexts.setState({}, true)
})

export const roomText = (conversationId: string): RoomText =>
  useTexts.getState()[conversationId] ?? EMPTY_TEXT

export const useRoomText = <Part>(conversationId: string, select: (text: RoomText) => Part): Part =>
  useTexts((texts) => select(texts[conversationId] ?? EMPTY_TEXT))

export function changeText(conversationId: string, step: Step): void {
  const before = roomText(conversationId)
  const after = step(before)
  if (after === before) return
  useTexts.setState({ [conversationId]: after })
  clearTimeout(saves.get(conversationId))
  // Saved at once, so that closing the app doesn't lose a text that is being sent.
  if (after.outgoing !== before.outgoing) return saveText(conversationId)
  saves.set(
    conversationId,
    setTimeout(() => saveText(conversationId), SAVE_AFTER_MS),
  )
}

function saveText(conversationId: string): void {
  clearTimeout(saves.get(conversationId))
  saves.delete(conversationId)
  const uid = memberId()
  const text = useTexts.getState()[conversationId]
  if (!uid || !text?.isDraftLoaded) return
  inOrder(`chat draft ${conversationId}`, () =>
    saveChatDraft(uid, conversationId, draftToPersist(text)),
  ).catch((error: unknown) => reportBackgroundFailure(error, '[chat] draft not saved', 'warning'))
}

// Timers stand still in the background, where the system may end the app.
AppState.addEventListener('change', (state) => {
  if (state === 'background') for (const conversationId of saves.keys()) saveText(conversationId)
})

/** Loads the stored draft when a room opens. If `words` are given, they replace it. */
export async function openText(conversationId: string, words?: string): Promise<void> {
  // The same room may be open below this screen, in the middle of an edit: the words must not become
  // the new text of that message.
  if (words) changeText(conversationId, (text) => typed(words)(editAndReplyEnded(text)))
  const uid = memberId()
  if (!uid || roomText(conversationId).isDraftLoaded) return
  const draft = await loadChatDraft(uid, conversationId)
  if (memberId() === uid) changeText(conversationId, draftRead(draft))
}

/** Ends an edit or a reply when a room closes, and saves the text of the next message. */
export function closeText(conversationId: string): void {
  changeText(conversationId, editAndReplyEnded)
  saveText(conversationId)
}
