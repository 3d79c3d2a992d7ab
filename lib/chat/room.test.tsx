/**
 * @jest-environment <rootDir>/dev/testing/backendEnvironment.js
 */
import { useQuery } from '@tanstack/react-query'
import { act, renderHook, waitFor } from '@testing-library/react-native'
import { useState } from 'react'
import { Alert } from 'react-native'

import { START_TIMEOUT, startBackend, type TestBackend } from '@/dev/testing/backend'
import { loseReply, Phone, signIn } from '@/dev/testing/phone'
import { reachPlace } from '@/lib/chat/groups'
import { useLiveMessages } from '@/lib/chat/liveMessages'
import { messagesQuery } from '@/lib/chat/messageList'
import { useRoom } from '@/lib/chat/room'
import { changeText, openText, roomText, typed } from '@/lib/chat/roomText'
import { sendText, useArrivedText, useSendPhoto } from '@/lib/chat/sending'
import { queryClient } from '@/lib/core/queryClient'
import { dm, messagesIn, sent } from '@/supabase/tests/chatting'
import { newMembers, operator, type Member } from '@/supabase/tests/members'

jest.mock('@/lib/core/supabase', () => jest.requireActual('@/dev/testing/phone'))
jest.mock('expo-crypto', () => ({ randomUUID: jest.requireActual('node:crypto').randomUUID }))
jest.mock('expo-image-manipulator', () => jest.requireActual('@/dev/testing/smallPictures'))

let backend: TestBackend
let mika: Member
let haru: Member
let nosy: Member
let room: string
/** Questions are answered with their last button. */
const alerts = jest
  .spyOn(Alert, 'alert')
  .mockImplementation((_title, _message, buttons) => buttons?.at(-1)?.onPress?.())

beforeAll(async () => {
  backend = await startBackend()
  ;({ mika, haru, nosy } = await newMembers(backend, 'mika', 'haru', 'nosy'))
  signIn(mika)
  room = await dm(mika, haru)
  await openText(room)
}, START_TIMEOUT)
afterAll(async () => {
  queryClient.clear()
  await backend.close()
})
beforeEach(() => alerts.mockClear())

const render = <Result,>(hook: () => Result) => renderHook(hook, { wrapper: Phone })

/** Everybody's words in the room, the oldest first. */
const stored = async () => (await messagesIn(mika, room))!.map(({ body }) => body)

test('an open room hears others write, answer, edit and recall, and reads what it missed', async () => {
  const heard = jest.fn()
  nosy.client
    .channel('nosy')
    .on(
      'postgres_changes',
      {
        event: '*',
        schema: 'public',
        table: 'chat_messages',
        filter: `conversation_id=eq.${room}`,
      },
      heard,
    )
    .subscribe()
  const { result, unmount } = render(() => {
    useLiveMessages(room)
    return useQuery(messagesQuery(room)).data?.rows.map(
      ({ body, reply_to }) => body + (reply_to ? ` > ${reply_to.body}` : ''),
    )
  })
  const shows = (...lines: string[]) =>
    waitFor(() => expect(result.current).toEqual(lines), { timeout: 15_000 })
  await shows()

  let first = 0
  await act(async () => void (first = await sent(haru, room, { body: 'one' })))
  await shows('one')
  await act(() => sent(haru, room, { body: 'two', reply_to_id: first }))
  await shows('two > one', 'one')
  const edit = { p_msg_id: first, p_body: 'ONE' }
  await act(async () => haru.client.rpc('edit_chat_message', edit).throwOnError())
  await shows('two > ONE', 'ONE')

  // The server ends the channel, as it does when a token has run out.
  const [channel] = mika.client.getChannels() as unknown as {
    _trigger: (event: string, payload: object) => void
  }[]
  await act(async () => channel!._trigger('phx_close', {}))
  await act(() => sent(haru, room, { body: 'three' }))
  await shows('three', 'two > ONE', 'ONE')
  await act(async () => haru.client.rpc('recall_chat_message', { p_msg_id: first }).throwOnError())
  await shows('three', 'two > 訊息已收回', '訊息已收回')

  unmount()
  expect(mika.client.getChannels()).toEqual([])
  expect(heard).not.toHaveBeenCalled()
  await Promise.all([mika, nosy].map(({ client }) => client.removeAllChannels()))
})

test('a text whose answer is lost comes back, and is there once when it is sent again', async () => {
  changeText(room, typed('only once'))
  loseReply('/rest/v1/chat_messages')
  await sendText(room)
  expect(alerts).toHaveBeenCalledTimes(1)
  expect(roomText(room).input).toBe('only once')
  await sendText(room)
  expect(roomText(room)).toMatchObject({ input: '', outgoing: null })
  expect((await stored()).filter((body) => body === 'only once')).toHaveLength(1)
})

test('it leaves the field by itself once it stands among the messages', async () => {
  changeText(room, typed('here already'))
  loseReply('/rest/v1/chat_messages')
  await sendText(room)
  expect(roomText(room).input).toBe('here already')
  const { unmount } = render(() =>
    useArrivedText(room, useQuery(messagesQuery(room)).data?.rows ?? []),
  )
  await waitFor(() => expect(roomText(room).input).toBe(''))
  unmount()
})

test('a photo that is tried again is one message with its one file', async () => {
  const { result, unmount } = render(() => useSendPhoto(room))
  loseReply('/rest/v1/chat_messages')
  await act(async () => result.current.send({ uri: 'file:///photo', width: 4, height: 3 }))
  // The alert offers to try again, which the test does.
  await waitFor(() => expect(result.current.isSending).toBe(false))
  const photos = (await messagesIn(mika, room))!.filter(({ image_path }) => image_path)
  expect(photos).toHaveLength(1)
  const files = () => operator(backend).storage.from('chat-images').list(mika.id)
  await waitFor(async () =>
    expect((await files()).data?.map(({ name }) => `${mika.id}/${name}`)).toEqual([
      photos[0]!.image_path,
    ]),
  )
  unmount()
})

test('leaving or accepting again, after a lost answer, is done; anything else still fails', async () => {
  const { data: group } = await haru.client
    .rpc('create_group', {
      p_name: 'Figures',
      p_member_ids: [mika.id],
      p_visibility: 'private',
      p_join_policy: 'approval',
      p_description: null,
    })
    .throwOnError()
  const answer = (accept: boolean) =>
    mika.client
      .rpc('respond_group_invite', { p_conversation_id: group, p_accept: accept })
      .throwOnError()
  const leave = () => mika.client.rpc('leave_group', { p_conversation_id: group }).throwOnError()

  await reachPlace(group, 'member', answer(true))
  await reachPlace(group, 'member', answer(true))
  await expect(reachPlace(group, 'none', answer(false))).rejects.toThrow('group not found')
  await reachPlace(group, 'none', leave())
  await reachPlace(group, 'none', leave())
})

test('a group that was left opens again for who comes back, and names whoever joined since', async () => {
  const { data: group } = await haru.client
    .rpc('create_group', {
      p_name: 'Open house',
      p_member_ids: [],
      p_visibility: 'public',
      p_join_policy: 'open',
      p_description: null,
    })
    .throwOnError()
  const join = ({ client }: Member) =>
    client.rpc('join_public_group', { p_conversation_id: group }).throwOnError()
  const visit = () =>
    render(() => {
      const [writerId, setWriterId] = useState<string>()
      return { ...useRoom(group, writerId), setWriterId }
    })

  const early = visit()
  await waitFor(() => expect(early.result.current.isGone).toBe(true))
  early.unmount()
  await join(mika)
  const { result, unmount } = visit()
  expect(result.current.isGone).toBe(false)
  await waitFor(() => expect(result.current.title).toBe('Open house'))
  expect(result.current.isGone).toBe(false)

  await join(nosy)
  expect(result.current.senderOf(nosy.id).profile).toBeUndefined()
  act(() => result.current.setWriterId(nosy.id))
  await waitFor(() => expect(result.current.senderOf(nosy.id).profile).toBeTruthy())
  unmount()
})
