/**
 * @jest-environment <rootDir>/dev/testing/backendEnvironment.js
 */
import { START_TIMEOUT, startBackend, type TestBackend } from '@/dev/testing/backend'

import { dm, inboxOf, messagesIn, openDm, REFUSED, send, sent } from './chatting'
import {
  addPost,
  ban,
  block,
  newMember,
  newMembers,
  newPhoto,
  operator,
  outcome,
  signInWithoutSecondFactor,
  visitor,
  type Member,
} from './members'
import { SECOND_FACTOR, SUSPENDED } from './refusals'

let backend: TestBackend
let alice: Member, bob: Member, stranger: Member
beforeAll(async () => {
  backend = await startBackend()
  ;({ alice, bob, stranger } = await newMembers(backend, 'alice', 'bob', 'stranger'))
}, START_TIMEOUT)
afterAll(() => backend.close())

describe('direct conversations', () => {
  test('exist once for two members, even if both open one at the same time', async () => {
    const ids = await Promise.all([dm(alice, bob), dm(bob, alice), dm(alice, bob)])
    expect(new Set(ids).size).toBe(1)
    expect(await outcome(openDm(alice, alice))).toMatch(/^22023 /)
  })

  test('who may write in one, and who may read it', async () => {
    const member = await newMember(backend)
    const [blocked, banned, unverified] = [
      await newMember(backend),
      await newMember(backend),
      await newMember(backend),
    ]
    const rooms = new Map<Member, string>()
    for (const other of [bob, blocked, banned, unverified])
      rooms.set(other, await dm(member, other))
    await Promise.all([...rooms.values()].map((room) => send(member, room).throwOnError()))
    await block(member, blocked)
    await ban(backend, banned)
    const unverifiedNow = await signInWithoutSecondFactor(backend, unverified)

    const cases: [string, Member, string, string, number][] = [
      ['the other member', bob, rooms.get(bob)!, 'ok', 2],
      ['a stranger', stranger, rooms.get(bob)!, REFUSED, 0],
      ['a blocked member', blocked, rooms.get(blocked)!, REFUSED, 1],
      ['a banned member', banned, rooms.get(banned)!, SUSPENDED, 1],
      [
        'a member without the second factor',
        unverifiedNow,
        rooms.get(unverified)!,
        SECOND_FACTOR,
        0,
      ],
    ]
    for (const [who, writer, room, refusal, seen] of cases) {
      expect([who, await outcome(send(writer, room))]).toEqual([who, refusal])
      expect([who, await messagesIn(writer, room)]).toEqual([who, expect.any(Array)])
      expect([who, (await messagesIn(writer, room))?.length]).toEqual([who, seen])
    }
    expect(await outcome(visitor(backend).from('chat_messages').select())).toMatch(/^42501 /)
    expect(await outcome(openDm(blocked, member))).toBe('P0001 blocked')
    expect(await outcome(openDm(unverifiedNow, member))).toBe(SECOND_FACTOR)
  })

  test('a message that is sent again with the same key arrives once', async () => {
    const room = await dm(alice, bob)
    const send_key = crypto.randomUUID()
    const id = await sent(alice, room, { send_key })
    expect(await outcome(send(alice, room, { send_key }))).toMatch(/^23505 /)
    expect(await outcome(send(bob, room, { send_key }))).toBe('ok')
    const own = alice.client.from('chat_messages').select('id').eq('sender_id', alice.id)
    expect((await own.eq('send_key', send_key)).data).toEqual([{ id }])
  })

  test('members cannot write as others or reply to a message of another conversation', async () => {
    const room = await dm(alice, bob)
    const elsewhere = await sent(stranger, await dm(stranger, bob))
    const refused: [object, string | RegExp][] = [
      [{ sender_id: bob.id }, REFUSED],
      [{ reply_to_id: elsewhere }, REFUSED],
      [{ body: ' \n' }, /^23514 /],
      [{ body: '字'.repeat(2001) }, /^23514 /],
      [{ image_path: `${bob.id}/photo.jpg` }, /^23514 /],
      [{ recalled_at: new Date().toISOString() }, /^42501 permission denied/],
    ]
    for (const [values, refusal] of refused) {
      expect(await outcome(send(alice, room, values))).toEqual(
        typeof refusal === 'string' ? refusal : expect.stringMatching(refusal),
      )
    }
  })

  test('the one with the official account can be opened once that account exists', async () => {
    const open = () => alice.client.rpc('open_official_dm')
    expect(await outcome(open())).toBe('P0001 尚未設定官方帳號，或官方帳號不存在')
    const { data } = await operator(backend).auth.admin.createUser({
      id: '00000000-0000-4000-8000-000000000001',
      email: 'official@example.com',
    })
    await operator(backend)
      .from('profiles')
      .insert({ id: data.user?.id, username: 'official' })
      .throwOnError()
    const room = (await open().throwOnError()).data
    expect((await open()).data).toBe(room)
    expect(await inboxOf(alice)).toContainEqual(
      expect.objectContaining({ id: room, title: 'official' }),
    )
  })
})

describe('messages', () => {
  test('recalling a message removes its text and photo for everybody', async () => {
    const room = await dm(alice, bob)
    const photo = `${alice.id}/photo.jpg`
    const read = () => bob.client.storage.from('chat-images').createSignedUrl(photo, 60)
    const upload = await alice.client.storage
      .from('chat-images')
      .upload(photo, new Uint8Array([0xff, 0xd8]), { contentType: 'image/jpeg' })
    expect(upload.error).toBeNull()
    expect((await read()).error).not.toBeNull()
    const id = await sent(alice, room, { body: '照片', image_path: photo, image_w: 4, image_h: 3 })
    expect((await read()).error).toBeNull()
    expect(
      (await stranger.client.storage.from('chat-images').createSignedUrl(photo, 60)).error,
    ).not.toBeNull()

    const recall = (who: Member) => outcome(who.client.rpc('recall_chat_message', { p_msg_id: id }))
    expect(await recall(bob)).toMatch(/^42501 /)
    expect(await recall(alice)).toBe('ok')
    expect(await recall(alice)).toBe('ok')
    expect((await messagesIn(bob, room))?.find((message) => message.id === id)).toMatchObject({
      body: '訊息已收回',
      image_path: null,
      image_w: null,
      recalled_at: expect.any(String),
    })
    expect((await read()).error).not.toBeNull()
  })

  test('everybody in the room can open a photo, but only its sender finds it in a listing', async () => {
    const room = await dm(alice, bob)
    const photo = newPhoto(alice)
    const files = (who: Member) => who.client.storage.from('chat-images')
    await files(alice).upload(photo, new Uint8Array([0xff, 0xd8]), { contentType: 'image/jpeg' })
    await sent(alice, room, { image_path: photo, image_w: 4, image_h: 3 })
    const listed = async (who: Member) =>
      (await files(who).list(alice.id)).data?.map((file) => `${alice.id}/${file.name}`)
    expect((await files(bob).createSignedUrl(photo, 60)).error).toBeNull()
    expect(await listed(alice)).toContain(photo)
    expect(await listed(bob)).toEqual([])
  })

  test('only the sender can edit a message, only plain text, and not across a block', async () => {
    const writer = await newMember(backend)
    const room = await dm(writer, bob)
    const post = await addPost(backend, writer)
    const [text, card, recalled] = [
      await sent(writer, room),
      await sent(writer, room, { post_id: post }),
      await sent(writer, room),
    ]
    await writer.client.rpc('recall_chat_message', { p_msg_id: recalled }).throwOnError()
    const edit = (who: Member, id: number, body = ' 改過 ') =>
      outcome(who.client.rpc('edit_chat_message', { p_msg_id: id, p_body: body }))

    expect(await edit(writer, text)).toBe('ok')
    expect((await messagesIn(bob, room))?.[0]).toMatchObject({
      body: '改過',
      edited_at: expect.any(String),
    })
    expect(await edit(writer, text, '　')).toMatch(/^22023 /)
    expect(await edit(writer, card)).toMatch(/^42501 /)
    expect(await edit(writer, recalled)).toMatch(/^42501 /)
    expect(await edit(bob, text)).toMatch(/^42501 /)
    await block(bob, writer)
    expect(await edit(writer, text, 'again')).toMatch(/^42501 /)
  })

  test('only members can pin messages, and only those of their conversation', async () => {
    const room = await dm(alice, bob)
    const id = await sent(alice, room)
    const elsewhere = await sent(stranger, await dm(stranger, bob))
    const pin = (who: Member, message = id) =>
      outcome(
        who.client
          .from('conversation_pins')
          .insert({ conversation_id: room, message_id: message, pinned_by: who.id }),
      )
    expect(await pin(alice)).toBe('ok')
    expect(await pin(bob)).toMatch(/^23505 /)
    expect(await pin(alice, elsewhere)).toMatch(/^23503 /)
    expect(await pin(stranger)).toMatch(/^42501 /)
    const unpin = (who: Member) =>
      who.client.from('conversation_pins').delete().eq('message_id', id).select('id')
    expect((await unpin(stranger)).data).toEqual([])
    expect((await unpin(bob)).data).toHaveLength(1)
  })
})

describe('the inbox', () => {
  test('is sorted by the latest message and shows what is unread', async () => {
    const reader = await newMember(backend)
    const first = await dm(alice, reader)
    const second = await dm(bob, reader)
    await sent(alice, first)
    await sent(bob, second)
    const newest = await sent(alice, first, { body: '還在嗎？' })

    const inbox = await inboxOf(reader)
    expect(inbox).toMatchObject([
      { id: first, title: 'alice', last_body: '還在嗎？', unread: true },
      { id: second, title: 'bob', unread: true },
    ])
    const next = await reader.client.rpc('get_my_inbox', {
      p_limit: 1,
      p_before_updated_at: inbox[0]!.updated_at,
      p_before_id: first,
    })
    expect(next.data).toMatchObject([{ id: second }])

    const mark = (who: Member, values: object) =>
      who.client
        .from('conversation_members')
        .update(values)
        .eq('conversation_id', first)
        .eq('user_id', reader.id)
        .select('last_read_id')
    const unread = async () => [
      (await reader.client.rpc('has_unread_conversations')).data,
      (await reader.client.rpc('get_unread_conversation_count')).data,
    ]
    expect(await unread()).toEqual([true, 2])
    expect((await mark(reader, { last_read_id: newest })).data).toEqual([{ last_read_id: newest }])
    expect((await mark(reader, { last_read_id: 1 })).data).toEqual([{ last_read_id: newest }])
    expect((await mark(alice, { last_read_id: 9999 })).data).toEqual([])
    expect(await outcome(mark(reader, { accepted_at: null }))).toMatch(/^42501 /)
    expect(await unread()).toEqual([true, 1])
    expect((await inboxOf(alice)).find((row) => row.id === first)).toMatchObject({ unread: false })
  })

  test('keeps a conversation whose other member has gone', async () => {
    const [leaver, friend] = [await newMember(backend), await newMember(backend)]
    const room = await dm(leaver, friend)
    await sent(leaver, room)
    await leaver.client.rpc('delete_account').throwOnError()
    expect(await inboxOf(friend)).toMatchObject([{ id: room, title: '玩家', last_body: null }])
  })
})
