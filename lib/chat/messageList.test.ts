import { QueryObserver } from '@tanstack/react-query'

import { chatKey } from '@/lib/chat/inbox'
import {
  appendMessage,
  appendResponse,
  findMessage,
  messagesQuery,
  patchMessage,
  readOlder,
  refreshMessages,
  type MessageList,
} from '@/lib/chat/messageList'
import type { ChatMessage } from '@/lib/chat/messages'
import { queryClient } from '@/lib/core/queryClient'

interface Range {
  before?: number
  from?: number
  limit: number
}

let mockRead: (range: Range, signal?: AbortSignal) => Promise<ChatMessage[]>
jest.mock('@/lib/chat/messages', () => ({
  fetchMessages: (_: string, range: Range, signal?: AbortSignal) => mockRead(range, signal),
}))
jest.mock('@/lib/core/backend/supabase', () => ({}))

afterEach(() => queryClient.clear())

const turn = () => new Promise((resolve) => setImmediate(resolve))

/** A seeded random generator (Mulberry32): every test run gets the same numbers. */
const random = (seed: number) => () => {
  seed = (seed + 0x6d2b79f5) | 0
  let t = Math.imul(seed ^ (seed >>> 15), 1 | seed)
  t = (t + Math.imul(t ^ (t >>> 7), 61 | t)) ^ t
  return ((t ^ (t >>> 14)) >>> 0) / 4294967296
}

interface Request {
  answer: () => unknown
  resolve: (reply: never) => void
  reply?: { value: unknown }
}

/**
 * Opens a room over a slow network that answers in any order, while everybody writes, edits, loads
 * older messages and loses the connection. Returns what went wrong.
 */
async function play(seed: number): Promise<string[]> {
  const chance = random(seed)
  const room = `room ${seed}`
  const stored = new Map<number, ChatMessage>()
  let [last, isListening, onTheirWay] = [0, false, 0]
  let events: { isNew: boolean; message: ChatMessage }[] = []
  let requests: Request[] = []

  const write = (isNew: boolean, message: ChatMessage) => {
    stored.set(message.id, message)
    if (isListening) events.push({ isNew, message })
    return message
  }
  const insert = () => {
    const reply_to_id = chance() < 0.3 ? last : null
    const message = { id: ++last, conversation_id: room, body: 'new', reply_to_id }
    return write(true, message as ChatMessage)
  }
  const edit = () => {
    const message = stored.get(Math.max(1, last - Math.floor(chance() ** 3 * 40)))!
    write(false, { ...message, body: `${message.body}!` })
  }
  const newestFirst = () => [...stored.values()].sort((a, b) => b.id - a.id)

  // The backend answers with what it holds at one moment; the reply arrives at a later one.
  const request = <Reply>(answer: () => Reply, signal?: AbortSignal) =>
    new Promise<Reply>((resolve, reject) => {
      const it: Request = { answer, resolve }
      requests.push(it)
      signal?.addEventListener('abort', () => {
        requests = requests.filter((other) => other !== it)
        reject(new Error('aborted'))
      })
    })
  mockRead = ({ before = Infinity, from = 0, limit }, signal) =>
    request(
      () =>
        newestFirst()
          .filter(({ id }) => id < before && id >= from)
          .slice(0, limit),
      signal,
    )
  const answerOne = () => {
    const at = Math.floor(chance() * requests.length)
    const it = requests[at]
    if (!it) return
    if (it.reply) requests.splice(at, 1)[0]!.resolve(it.reply.value as never)
    else it.reply = { value: it.answer() }
  }

  const takeLater = ({ id }: ChatMessage) => {
    onTheirWay++
    void appendResponse(
      room,
      request(() => stored.get(id)!),
    ).finally(() => onTheirWay--)
  }
  const hearOne = () => {
    const event = events.shift()
    if (!event) return
    if (!event.isNew) patchMessage(event.message)
    else if (event.message.reply_to_id) takeLater(event.message)
    else appendMessage(event.message)
  }
  const connect = () => {
    isListening = true
    void refreshMessages(room)
  }
  const cutLine = () => {
    isListening = false
    events = []
  }

  for (let i = 20 + chance() * 120; i > 0; i--) insert()
  const stop = new QueryObserver(queryClient, messagesQuery(room)).subscribe(() => {})
  const rows = () => queryClient.getQueryData<MessageList>(chatKey(room))?.rows ?? []

  const faults: string[] = []
  let oldest = Infinity
  for (let steps = 20 + chance() * 380; steps > 0; steps--) {
    const dice = chance()
    if (dice < 0.3) answerOne()
    else if (dice < 0.5) for (let i = 0; i < 3; i++) hearOne()
    else if (dice < 0.68) insert()
    else if (dice < 0.76) edit()
    else if (dice < 0.82) takeLater(insert())
    else if (dice < 0.92) void readOlder(room)
    else if (dice < 0.95) void refreshMessages(room)
    else if (dice < 0.98 && isListening) cutLine()
    else if (dice < 0.98) {
      if (chance() < 0.3) for (let i = 0; i < 45; i++) insert()
      connect()
    }
    await turn()
    const now = rows().at(-1)?.id ?? Infinity
    if (now > oldest) faults.push('messages vanished under the reader')
    oldest = now
  }

  if (!isListening) connect()
  await turn()
  const isBusy = () =>
    requests.length || events.length || onTheirWay || queryClient.isFetching() > 0
  while (isBusy()) {
    hearOne()
    answerOne()
    await turn()
  }
  const expected = newestFirst().filter(({ id }) => id >= rows().at(-1)!.id)
  if (JSON.stringify(rows()) !== JSON.stringify(expected)) faults.push('missing, doubled or old')
  stop()
  return faults
}

test('no message is lost, doubled, outdated or moved, whatever the network does', async () => {
  const found: Record<string, string[]> = {}
  const plays = Number(process.env.PLAYS ?? 200)
  for (let seed = 1; seed <= plays; seed++) {
    const faults = await play(seed)
    queryClient.clear()
    if (faults.length) found[`play ${seed}`] = faults
  }
  expect(found).toEqual({})
}, 180_000)

test('a message that was missed while offline is found, and none is doubled', async () => {
  const stored = [1, 2, 3].map((id) => ({ id, conversation_id: 'a' }) as ChatMessage)
  mockRead = async ({ before = Infinity, from = 0, limit }) =>
    stored
      .filter(({ id }) => id < before && id >= from)
      .reverse()
      .slice(0, limit)
  const stop = new QueryObserver(queryClient, messagesQuery('a')).subscribe(() => {})
  await turn()
  queryClient.setQueryData(chatKey('a'), { rows: stored.slice(1).reverse(), hasMore: true })
  stored.push({ id: 9, conversation_id: 'a' } as ChatMessage)

  const ids = () =>
    queryClient.getQueryData<MessageList>(chatKey('a'))!.rows.map((message) => message.id)
  expect(await findMessage('a', 9)).toBe(true)
  expect(ids()).toEqual([9, 3, 2])
  expect(await findMessage('a', 8)).toBe(false)
  expect(await findMessage('a', 1)).toBe(true)
  expect(ids()).toEqual([9, 3, 2, 1])
  stop()
})

test('back on the line, missed messages appear although an older request got stuck', async () => {
  const missed = { id: 1, conversation_id: 'a' } as ChatMessage
  const replies = [Promise.resolve([]), new Promise<never>(() => {}), Promise.resolve([missed])]
  mockRead = () => replies.shift()!
  const stop = new QueryObserver(queryClient, messagesQuery('a')).subscribe(() => {})
  await turn()
  void queryClient.refetchQueries(messagesQuery('a'))
  void refreshMessages('a')
  await turn()
  expect(queryClient.getQueryData<MessageList>(chatKey('a'))!.rows).toEqual([missed])
  stop()
})

test('missed messages appear soon after the network is back, however long reading them failed', async () => {
  const [missed, next] = [1, 2].map((id) => ({ id, conversation_id: 'a' }) as ChatMessage)
  mockRead = async () => []
  const stop = new QueryObserver(queryClient, messagesQuery('a')).subscribe(() => {})
  await turn()
  jest.useFakeTimers()
  mockRead = () => Promise.reject(new TypeError('Network request failed'))
  await refreshMessages('a')
  await jest.advanceTimersByTimeAsync(40_000)
  appendMessage(next!)
  mockRead = async ({ from = 0 }) => [next!, missed!].filter(({ id }) => id >= from)
  await jest.advanceTimersByTimeAsync(5000)
  jest.useRealTimers()
  expect(queryClient.getQueryData<MessageList>(chatKey('a'))!.rows).toEqual([next, missed])
  stop()
})

test('messages that could not be loaded appear together with the next one', async () => {
  const [earlier, next] = [1, 2].map((id) => ({ id, conversation_id: 'a' }) as ChatMessage)
  mockRead = () => Promise.reject(new TypeError('Network request failed'))
  const stop = new QueryObserver(queryClient, messagesQuery('a')).subscribe(() => {})
  await turn()
  mockRead = async () => [next!, earlier!]
  appendMessage(next!)
  await turn()
  expect(queryClient.getQueryData<MessageList>(chatKey('a'))?.rows).toEqual([next, earlier])
  stop()
})

test('the list starts over if more messages were missed than a refresh reads', async () => {
  const stored = Array.from(
    { length: 1100 },
    (_, missed) => ({ id: 1100 - missed, conversation_id: 'a' }) as ChatMessage,
  )
  queryClient.setQueryData(chatKey('a'), { rows: stored.slice(-3), hasMore: false })
  mockRead = async ({ limit }) => stored.slice(0, limit)
  const stop = new QueryObserver(queryClient, messagesQuery('a')).subscribe(() => {})
  appendMessage(stored[0]!)
  await turn()
  const list = { rows: stored.slice(0, 1000), hasMore: true }
  expect(queryClient.getQueryData(chatKey('a'))).toEqual(list)
  stop()
})

test('a recalled message also disappears where it is quoted', () => {
  const quoted = { id: 1, conversation_id: 'a', body: 'secret', image_path: 'photo', post_id: null }
  const answer = { id: 2, conversation_id: 'a', body: 'what?', reply_to_id: 1, reply_to: quoted }
  queryClient.setQueryData(chatKey('a'), { rows: [answer, quoted], hasMore: false })
  patchMessage({ id: 1, conversation_id: 'a', body: 'recalled', image_path: null })
  const { rows } = queryClient.getQueryData<MessageList>(chatKey('a'))!
  expect(rows[0]!.reply_to).toMatchObject({ body: 'recalled', image_path: null })
})
