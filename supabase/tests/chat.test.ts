/**
 * @jest-environment <rootDir>/dev/testing/backendEnvironment.js
 */
import { START_TIMEOUT, startBackend, type TestBackend } from '@/dev/testing/backend'

import {
  addPost,
  ban,
  block,
  newMember,
  operator,
  outcome,
  oweSecondFactor,
  visitor,
  type AnyClient,
  type Member,
} from './members'

const REFUSED = '42501 new row violates row-level security policy for table "chat_messages"'
const SUSPENDED = 'P0001 此帳號已被停權'
const SECOND_FACTOR = '42501 需完成兩步驟驗證（AAL2）才能執行此操作'
const NOT_FOUND = '42501 group not found'
const NOT_OWNER = '42501 only the owner can do this'

let backend: TestBackend
let alice: Member
let bob: Member
let stranger: Member
beforeAll(async () => {
  backend = await startBackend()
  alice = await newMember(backend, { username: 'alice' })
  bob = await newMember(backend, { username: 'bob' })
  stranger = await newMember(backend, { username: 'stranger' })
}, START_TIMEOUT)
afterAll(() => backend.close())

const openDm = (who: Member, other: Member) => who.client.rpc('create_dm', { p_other: other.id })
const dm = async (who: Member, other: Member): Promise<string> =>
  (await openDm(who, other).throwOnError()).data

const send = (who: Member, conversation: string, values: object = {}) =>
  who.client
    .from('chat_messages')
    .insert({ conversation_id: conversation, sender_id: who.id, body: '你好', ...values })
const sent = async (who: Member, conversation: string, values: object = {}): Promise<number> =>
  (await send(who, conversation, values).select('id').single().throwOnError()).data.id

const messagesIn = async ({ client }: { client: AnyClient }, conversation: string) =>
  (await client.from('chat_messages').select().eq('conversation_id', conversation).order('id')).data

const inboxOf = async (who: Member) =>
  (await who.client.rpc('get_my_inbox').throwOnError()).data as Record<string, unknown>[]

describe('direct conversations', () => {
  test('are the same one from both sides, also when both open it at once', async () => {
    const ids = await Promise.all([dm(alice, bob), dm(bob, alice), dm(alice, bob)])
    expect(new Set(ids).size).toBe(1)
    expect(await outcome(openDm(alice, alice))).toMatch(/^22023 /)
  })

  test('who may write in one, and who may read it', async () => {
    const member = await newMember(backend)
    const [blocked, banned, owing] = [
      await newMember(backend),
      await newMember(backend),
      await newMember(backend),
    ]
    const rooms = new Map<Member, string>()
    for (const other of [bob, blocked, banned, owing]) rooms.set(other, await dm(member, other))
    await Promise.all([...rooms.values()].map((room) => send(member, room).throwOnError()))
    await block(member, blocked)
    await ban(backend, banned)
    const owingNow = await oweSecondFactor(backend, owing)

    const cases: [string, Member, string, string, number][] = [
      ['the other member', bob, rooms.get(bob)!, 'ok', 2],
      ['a stranger', stranger, rooms.get(bob)!, REFUSED, 0],
      ['a blocked member', blocked, rooms.get(blocked)!, REFUSED, 1],
      ['a banned member', banned, rooms.get(banned)!, SUSPENDED, 1],
      ['who owes the second factor', owingNow, rooms.get(owing)!, SECOND_FACTOR, 0],
    ]
    for (const [who, writer, room, refusal, seen] of cases) {
      expect([who, await outcome(send(writer, room))]).toEqual([who, refusal])
      expect([who, await messagesIn(writer, room)]).toEqual([who, expect.any(Array)])
      expect([who, (await messagesIn(writer, room))?.length]).toEqual([who, seen])
    }
    expect(await outcome(visitor(backend).from('chat_messages').select())).toMatch(/^42501 /)
    expect(await outcome(openDm(blocked, member))).toBe('P0001 blocked')
    expect(await outcome(openDm(owingNow, member))).toBe(SECOND_FACTOR)
  })

  test('nobody writes in the name of another, or answers a message from elsewhere', async () => {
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

  test('one with the official account opens once there is such an account', async () => {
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
  test('a recall takes the words, the photo and the card away for everybody', async () => {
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

  test('only the writer edits, only plain words, and not through a block', async () => {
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

  test('pins belong to the conversation and its messages', async () => {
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
  test('pages by the latest message and follows the read marker', async () => {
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

describe('groups', () => {
  const found = async (owner: Member, invited: Member[] = [], values: object = {}) =>
    (
      await owner.client
        .rpc('create_group', {
          p_name: '週末擺拍',
          p_member_ids: invited.map((member) => member.id),
          p_visibility: 'private',
          p_join_policy: 'approval',
          p_description: null,
          ...values,
        })
        .throwOnError()
    ).data as string
  const call = (who: Member, name: string, group: string, values: object = {}) =>
    outcome(who.client.rpc(name, { p_conversation_id: group, ...values }))
  const membersOf = async (who: Member, group: string) =>
    (
      await who.client
        .from('conversation_members')
        .select('user_id, role, accepted_at')
        .eq('conversation_id', group)
        .order('joined_at')
    ).data
  const noticesOf = async (who: Member, type: string) =>
    (await who.client.from('notifications').select('payload').eq('type', type)).data

  test('invited people see the group, and its messages only once they accept', async () => {
    const [owner, guest, enemy] = [
      await newMember(backend),
      await newMember(backend),
      await newMember(backend),
    ]
    await block(enemy, owner)
    const group = await found(owner, [guest, guest, enemy, owner])
    await sent(owner, group)
    expect(await noticesOf(guest, 'group_invite')).toEqual([
      { payload: { actor_id: owner.id, group_name: '週末擺拍' } },
    ])
    expect((await membersOf(owner, group))?.map((row) => row.user_id)).toEqual([owner.id, guest.id])
    expect(await messagesIn(guest, group)).toEqual([])
    expect(await outcome(send(guest, group))).toBe(REFUSED)
    expect((await guest.client.rpc('get_my_pending_group_invite_count')).data).toBe(1)
    expect((await guest.client.rpc('get_my_pending_group_invites')).data).toMatchObject([
      { id: group, name: '週末擺拍', accepted_member_count: 1 },
    ])
    expect(await call(stranger, 'respond_group_invite', group, { p_accept: true })).toBe(NOT_FOUND)
    expect(await call(guest, 'respond_group_invite', group, { p_accept: true })).toBe('ok')
    expect(await messagesIn(guest, group)).toHaveLength(1)
    // The history does not count as unread.
    expect(await inboxOf(guest)).toMatchObject([{ id: group, unread: false }])
  })

  test('only the owner runs it', async () => {
    const [owner, guest] = [await newMember(backend), await newMember(backend)]
    const group = await found(owner, [guest])
    await call(guest, 'respond_group_invite', group, { p_accept: true })
    const changes: [string, object][] = [
      ['rename_group', { p_name: '新名字' }],
      ['set_group_avatar', { p_path: `${owner.id}/group.jpg` }],
      ['set_group_visibility', { p_visibility: 'public', p_join_policy: 'approval' }],
      ['set_group_description', { p_description: ' 歡迎 ' }],
      ['add_group_members', { p_member_ids: [stranger.id] }],
      ['respond_join_request', { p_user_id: bob.id, p_accept: true }],
      ['remove_group_member', { p_user_id: stranger.id }],
      ['regenerate_group_invite_code', {}],
      ['revoke_group_invite_code', {}],
    ]
    for (const [name, values] of changes) {
      expect([name, await call(guest, name, group, values)]).toEqual([name, NOT_OWNER])
      expect([name, await call(owner, name, group, values)]).toEqual([name, 'ok'])
    }
    const { data } = await guest.client.from('conversations').select().eq('id', group).single()
    expect(data).toMatchObject({
      name: '新名字',
      description: '歡迎',
      visibility: 'public',
      avatar_path: `${owner.id}/group.jpg`,
      member_count: 2,
    })
    expect(await call(owner, 'rename_group', group, { p_name: ' ' })).toBe(
      '22023 group name must be 1-30 characters',
    )
    expect(await call(owner, 'set_group_avatar', group, { p_path: `${guest.id}/a.jpg` })).toBe(
      'P0001 image_path 必須在你自己的資料夾下',
    )
    expect(await call(owner, 'remove_group_member', group, { p_user_id: owner.id })).toMatch(
      /^42501 /,
    )
    expect(await call(guest, 'disband_group', group)).toBe(NOT_OWNER)
    expect(await call(owner, 'disband_group', group)).toBe('ok')
    expect(await membersOf(guest, group)).toEqual([])
  })

  test('passes to whoever joined first, and ends with the last member', async () => {
    const [owner, second, third] = [
      await newMember(backend),
      await newMember(backend),
      await newMember(backend),
    ]
    const group = await found(owner, [third, second])
    await call(second, 'respond_group_invite', group, { p_accept: true })
    await call(third, 'respond_group_invite', group, { p_accept: true })
    await owner.client.rpc('delete_account').throwOnError()
    expect(await membersOf(second, group)).toMatchObject([
      { user_id: second.id, role: 'owner' },
      { user_id: third.id, role: 'member' },
    ])
    expect(await call(second, 'rename_group', group, { p_name: '接手' })).toBe('ok')
    expect(await call(second, 'leave_group', group)).toBe('ok')
    expect(await call(third, 'leave_group', group)).toBe('ok')
    const { count } = await operator(backend)
      .from('conversations')
      .select('*', { count: 'exact', head: true })
      .eq('id', group)
    expect(count).toBe(0)
  })

  test('a public group with approval takes requests, and tells their end', async () => {
    const [owner, asker] = [await newMember(backend), await newMember(backend)]
    const group = await found(owner, [], { p_visibility: 'public', p_name: '公開的申請制' })
    const request = () => asker.client.rpc('request_join_group', { p_conversation_id: group })
    const list = async () =>
      (await asker.client.rpc('list_public_groups', { p_search: '申請制' })).data
    const answer = (accept: boolean) =>
      call(owner, 'respond_join_request', group, { p_user_id: asker.id, p_accept: accept })

    expect(await call(asker, 'join_public_group', group)).toBe('P0001 此群組採申請制，請送出申請')
    expect((await request()).data).toBe('pending')
    expect((await request()).data).toBe('pending')
    expect(await noticesOf(owner, 'group_join_request')).toHaveLength(1)
    expect(await list()).toMatchObject([
      { id: group, member_count: 1, is_member: false, has_pending_request: true },
    ])
    expect(await call(asker, 'cancel_join_request', group)).toBe('ok')
    expect(await list()).toMatchObject([{ has_pending_request: false }])
    expect((await request()).data).toBe('pending')
    expect(await answer(false)).toBe('ok')
    expect(await noticesOf(asker, 'group_join_rejected')).toHaveLength(1)
    expect(await outcome(request())).toBe('P0001 申請未通過，請 24 小時後再試')

    await operator(backend)
      .from('conversation_join_requests')
      .update({ answered_at: new Date(Date.now() - 25 * 3_600_000).toISOString() })
      .eq('user_id', asker.id)
      .throwOnError()
    expect((await request()).data).toBe('pending')
    const pending = await owner.client
      .from('conversation_join_requests')
      .select('user_id, profiles!conversation_join_requests_user_id_fkey(username)')
      .eq('status', 'pending')
    expect(pending.data).toMatchObject([{ user_id: asker.id }])
    expect(await answer(true)).toBe('ok')
    expect(await list()).toMatchObject([{ member_count: 2, is_member: true }])
  })

  test('an invite code opens a private group until it is ended, and is not guessed', async () => {
    const [owner, guest, guesser] = [
      await newMember(backend),
      await newMember(backend),
      await newMember(backend),
    ]
    const group = await found(owner)
    const code = async () =>
      (await owner.client.from('conversation_invite_codes').select().maybeSingle()).data
    const redeem = (who: Member, text: string) =>
      who.client.rpc('redeem_group_invite_code', { p_code: text })
    await call(owner, 'regenerate_group_invite_code', group)
    const old = await code()
    expect(old.code).toMatch(/^[A-HJ-NP-Z2-9]{8}$/)
    await call(owner, 'regenerate_group_invite_code', group)
    expect((await redeem(guest, old.code)).data).toBeNull()
    const { code: current } = await code()
    expect((await redeem(guest, current)).data).toBe(group)
    expect((await redeem(guest, current)).data).toBe(group)
    expect(await code()).toMatchObject({ use_count: 1 })
    expect((await guest.client.from('conversation_invite_codes').select()).data).toEqual([])
    await call(owner, 'revoke_group_invite_code', group)
    expect((await redeem(stranger, current)).data).toBeNull()

    for (let attempt = 0; attempt < 10; attempt++) {
      expect((await redeem(guesser, 'AAAAAAAA')).data).toBeNull()
    }
    expect(await outcome(redeem(guesser, 'AAAAAAAA'))).toBe('P0001 嘗試太頻繁，請稍候再試')
  })

  test('holds fifty at most, however many come at once', async () => {
    const owner = await newMember(backend)
    const group = await found(owner, [], { p_visibility: 'public', p_join_policy: 'open' })
    const crowd = await Promise.all(Array.from({ length: 47 }, () => backend.signUp()))
    await operator(backend)
      .from('profiles')
      .insert(crowd.map(({ id }, i) => ({ id, username: `crowd_${i}` })))
      .throwOnError()
    await operator(backend)
      .from('conversation_members')
      .insert(
        crowd.map(({ id }) => ({
          conversation_id: group,
          user_id: id,
          accepted_at: new Date().toISOString(),
        })),
      )
      .throwOnError()
    const late = [alice, bob, stranger, await newMember(backend)]
    const results = await Promise.all(late.map((who) => call(who, 'join_public_group', group)))
    expect(results.sort()).toEqual(['P0001 群組人數已滿', 'P0001 群組人數已滿', 'ok', 'ok'])
    expect(await membersOf(owner, group)).toHaveLength(50)
  }, 60_000)

  test('are founded five an hour', async () => {
    const founder = await newMember(backend)
    for (let group = 0; group < 5; group++) await found(founder)
    await expect(found(founder)).rejects.toMatchObject({
      message: '建立群組太頻繁，請稍候再試',
    })
  })
})
