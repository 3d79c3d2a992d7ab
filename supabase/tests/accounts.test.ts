/**
 * @jest-environment <rootDir>/dev/testing/backendEnvironment.js
 */
import { START_TIMEOUT, startBackend, type TestBackend } from '@/dev/testing/backend'

import {
  ban,
  block,
  newMember,
  operator,
  outcome,
  oweSecondFactor,
  publish,
  visitor,
  type AnyClient,
  type Member,
} from './members'

const TERMS = '2026-10-30'
const SUSPENDED = 'P0001 此帳號已被停權'
const SECOND_FACTOR = '42501 需完成兩步驟驗證（AAL2）才能執行此操作'

let backend: TestBackend
let alice: Member
let bob: Member
let blocked: Member
let banned: Member
let owing: Member
beforeAll(async () => {
  backend = await startBackend()
  alice = await newMember(backend, { username: 'alice' })
  bob = await newMember(backend, { username: 'bob' })
  blocked = await newMember(backend, { username: 'blocked' })
  banned = await newMember(backend, { username: 'banned' })
  owing = await oweSecondFactor(backend, await newMember(backend, { username: 'owing' }))
  await block(alice, blocked)
  await ban(backend, banned)
}, START_TIMEOUT)
afterAll(() => backend.close())

const follow = (who: Member, whom: Member) =>
  who.client.from('follows').insert({ follower_id: who.id, followee_id: whom.id })

const unread = async (member: Member) => {
  const { data } = await member.client
    .from('notifications')
    .select('type, payload')
    .eq('is_read', false)
    .throwOnError()
  return data
}

describe('onboarding', () => {
  const FORM = {
    p_username: 'newcomer',
    p_display_name: '新人',
    p_main_categories: ['figma', 'shf'],
    p_city: '台北市',
    p_birth_year: 1990,
    p_tos_version: TERMS,
    p_social_promotion: true,
    p_adult_confirmed: true,
  }
  const submit = (client: AnyClient, changes: object = {}) =>
    client.rpc('complete_onboarding_with_consent', { ...FORM, ...changes })
  const thisYear = new Date().getFullYear()

  test('refuses what the form may not hold, then takes it, twice if need be', async () => {
    const { client, id } = await backend.signUp()
    const none = await client.rpc('get_my_profile')
    expect(none.data).toEqual([])

    const refusals: [object, string][] = [
      [{ p_username: 'No' }, '22023 ONBOARDING_INVALID_USERNAME'],
      [{ p_display_name: '' }, '22023 ONBOARDING_INVALID_DISPLAY_NAME'],
      [{ p_display_name: '字'.repeat(31) }, '22023 ONBOARDING_INVALID_DISPLAY_NAME'],
      [{ p_main_categories: [] }, '22023 ONBOARDING_INVALID_CATEGORIES'],
      [{ p_main_categories: ['figma', 'modonghe'] }, '22023 ONBOARDING_INVALID_CATEGORIES'],
      [{ p_city: '臺北市' }, '22023 ONBOARDING_INVALID_CITY'],
      [{ p_birth_year: 1899 }, '22023 BIRTH_YEAR_OUT_OF_RANGE'],
      [{ p_birth_year: thisYear - 12 }, '22023 BIRTH_YEAR_UNDERAGE'],
      [{ p_tos_version: '1999-01-01' }, 'P0001 無效或未啟用的條款版本：1999-01-01'],
    ]
    for (const [changes, refusal] of refusals) {
      expect(await outcome(submit(client, changes))).toBe(refusal)
    }
    expect(await outcome(submit(client, { p_username: 'alice' }))).toMatch(/^23505 /)

    expect(await outcome(submit(client))).toBe('ok')
    expect(await outcome(submit(client, { p_city: null }))).toBe('ok')
    expect(await outcome(submit(client, { p_birth_year: 1991 }))).toBe(
      '22023 BIRTH_YEAR_ALREADY_SET',
    )
    const profile = await client.rpc('get_my_profile').single()
    expect(profile.data).toMatchObject({
      id,
      username: 'newcomer',
      city: null,
      main_categories: ['figma', 'shf'],
      birth_year: 1990,
      tos_version: TERMS,
    })
    const promotion = await client.rpc('get_my_social_promotion_consent')
    expect(promotion.data).toEqual({ enabled: true })
  })

  test('a finished profile changes its name on the first day only', async () => {
    const member = await newMember(backend)
    expect(await outcome(submit(member.client, { p_username: 'second_thought' }))).toBe('ok')
    await operator(backend)
      .from('profiles')
      .update({ created_at: new Date(Date.now() - 2 * 86_400_000).toISOString() })
      .eq('id', member.id)
      .throwOnError()
    expect(await outcome(submit(member.client, { p_username: 'third_thought' }))).toBe(
      '22023 ONBOARDING_INVALID_USERNAME',
    )
  })

  test('new terms leave the promotion permission alone unless they grant it', async () => {
    const { client } = await newMember(backend)
    const enabled = async () => (await client.rpc('get_my_social_promotion_consent')).data
    const accept = (promotion: boolean) =>
      client.rpc('accept_terms_with_consent', {
        p_version: TERMS,
        p_social_promotion: promotion,
        p_adult_confirmed: promotion,
      })
    const choose = (on: boolean, adult: boolean) =>
      client.rpc('set_social_promotion_consent', {
        p_version: TERMS,
        p_enabled: on,
        p_adult_confirmed: adult,
      })
    expect(await outcome(accept(true))).toBe('ok')
    expect(await outcome(accept(false))).toBe('ok')
    expect(await enabled()).toEqual({ enabled: true })
    expect(await outcome(choose(false, false))).toBe('ok')
    expect(await enabled()).toEqual({ enabled: false })
    expect(await outcome(choose(true, false))).toMatch(/^22023 /)
  })
})

describe('who may do what', () => {
  type Request = (who: Member) => PromiseLike<{ error: { code?: string; message: string } | null }>
  const requests: Record<string, Request> = {
    'read profiles': ({ client }) => client.from('profiles').select('id, username').limit(1),
    'read private columns': ({ client }) => client.from('profiles').select('birth_year').limit(1),
    'read the own profile': ({ client }) => client.rpc('get_my_profile'),
    'follow alice': (who) => follow(who, alice),
    'report a member': ({ client, id }) =>
      client
        .from('reports')
        .insert({ reporter_id: id, target_type: 'user', target_id: bob.id, reason: '其他' }),
    'lift a ban': ({ client, id }) =>
      client.from('profiles').update({ is_banned: false }).eq('id', id),
    'delete the account': ({ client }) => client.rpc('delete_account'),
  }
  const denied = /^42501 permission denied/
  const cases: [string, () => Member, Record<string, string | RegExp>][] = [
    [
      'a visitor',
      () => ({ ...bob, client: visitor(backend) }),
      Object.fromEntries(Object.keys(requests).map((name) => [name, denied])),
    ],
    [
      'a member',
      () => bob,
      {
        'read profiles': 'ok',
        'read private columns': denied,
        'read the own profile': 'ok',
        'follow alice': 'ok',
        'report a member': 'ok',
        'lift a ban': denied,
      },
    ],
    [
      'a blocked member',
      () => blocked,
      { 'read profiles': 'ok', 'follow alice': 'P0001 blocked', 'report a member': 'ok' },
    ],
    [
      'a banned member',
      () => banned,
      {
        'read profiles': 'ok',
        'read the own profile': 'ok',
        'follow alice': SUSPENDED,
        'report a member': SUSPENDED,
        'lift a ban': denied,
        'delete the account': 'P0001 帳號審查或交易凍結中，無法自助刪除，請先處理申訴或聯繫客服',
      },
    ],
    [
      'a member who owes the second factor',
      () => owing,
      {
        'read the own profile': SECOND_FACTOR,
        'follow alice': SECOND_FACTOR,
        'report a member': SECOND_FACTOR,
        'delete the account': SECOND_FACTOR,
      },
    ],
  ]

  test.each(cases)('%s', async (_name, who, expected) => {
    for (const [name, answer] of Object.entries(expected)) {
      const given = `${name}: ${await outcome(requests[name]!(who()))}`
      if (typeof answer === 'string') expect(given).toBe(`${name}: ${answer}`)
      else expect(given.slice(name.length + 2)).toMatch(answer)
    }
  })

  test('rows are empty, not refused, while the second factor is due', async () => {
    const { data } = await owing.client.from('profiles').select('id').throwOnError()
    expect(data).toEqual([])
  })
})

describe('profiles', () => {
  test('members change their own, with pictures of their own', async () => {
    const change = (values: object, id = bob.id) =>
      bob.client.from('profiles').update(values).eq('id', id).select('bio, avatar_url')
    expect((await change({ bio: 'hello' })).data).toEqual([{ bio: 'hello', avatar_url: null }])
    expect((await change({ bio: 'defaced' }, alice.id)).data).toEqual([])
    expect(await outcome(change({ avatar_url: `${bob.id}/me.jpg` }))).toBe('ok')
    for (const foreign of [`${alice.id}/me.jpg`, 'https://elsewhere.example/pixel.gif']) {
      expect(await outcome(change({ avatar_url: foreign }))).toBe(
        'P0001 image_path 必須在你自己的資料夾下',
      )
    }
  })
})

describe('follows, blocks and bells', () => {
  test('a follow is told once, never to oneself and never across a block', async () => {
    const [star, fan] = [await newMember(backend), await newMember(backend)]
    expect(await outcome(follow(fan, star))).toBe('ok')
    expect(await outcome(follow(fan, star))).toMatch(/^23505 /)
    expect(await outcome(follow(fan, fan))).toMatch(/^42501 /)
    expect(await outcome(follow({ ...fan, id: bob.id }, star))).toMatch(/^42501 /)
    expect(await unread(star)).toEqual([{ type: 'follow', payload: { actor_id: fan.id } }])

    await fan.client.from('follows').delete().eq('followee_id', star.id).throwOnError()
    expect(await outcome(follow(fan, star))).toBe('ok')
    expect(await unread(star)).toHaveLength(1)

    await block(star, fan)
    expect(await outcome(follow(fan, star))).toMatch(/^23505 /)
    expect(await outcome(follow(star, fan))).toBe('P0001 blocked')
  })

  test('the blocked member does not learn of the block', async () => {
    const { data } = await blocked.client.from('blocked_users').select().throwOnError()
    expect(data).toEqual([])
  })

  test('bells are private and count once', async () => {
    const bell = { subscriber_id: bob.id, target_type: 'category', target_id: 'shf' }
    expect(await outcome(bob.client.from('subscriptions').insert(bell))).toBe('ok')
    expect(await outcome(bob.client.from('subscriptions').insert(bell))).toMatch(/^23505 /)
    const others = await alice.client.from('subscriptions').select().throwOnError()
    expect(others.data).toEqual([])
  })
})

describe('reports', () => {
  test('each message of a conversation can be reported, each once', async () => {
    const report = (message: number | null) =>
      alice.client.from('reports').insert({
        reporter_id: alice.id,
        target_type: 'message',
        target_id: bob.id,
        target_message_id: message,
        reason: '騷擾或霸凌',
      })
    expect(await outcome(report(1))).toBe('ok')
    expect(await outcome(report(2))).toBe('ok')
    expect(await outcome(report(2))).toMatch(/^23505 /)
    expect(await outcome(alice.client.from('reports').select())).toMatch(/^42501 /)
  })

  test('too many in a minute are refused', async () => {
    const { client, id } = await newMember(backend)
    const answers: string[] = []
    // Enough to reach the limit even when a new minute begins meanwhile.
    for (let n = 0; n < 21; n++) {
      const target = `00000000-0000-4000-8000-${String(n).padStart(12, '0')}`
      const report = { reporter_id: id, target_type: 'post', target_id: target, reason: '其他' }
      answers.push(await outcome(client.from('reports').insert(report)))
    }
    expect(new Set(answers)).toEqual(new Set(['ok', 'P0001 操作太頻繁，請稍候再試']))
    expect(answers.indexOf('P0001 操作太頻繁，請稍候再試')).toBeGreaterThanOrEqual(10)
  })
})

describe('notifications', () => {
  test('preferences decide what is stored; notices are read by their owner alone', async () => {
    const [star, fan] = [await newMember(backend), await newMember(backend)]
    const prefer = (inApp: boolean) =>
      star.client
        .from('notification_preferences')
        .upsert(
          { user_id: star.id, category: 'follow', in_app: inApp, push: null },
          { onConflict: 'user_id,category' },
        )
        .throwOnError()
    await prefer(false)
    await follow(fan, star).throwOnError()
    expect(await unread(star)).toEqual([])

    await prefer(true)
    await follow(bob, star).throwOnError()
    expect(await unread(star)).toHaveLength(1)
    const read = (who: Member) =>
      who.client.from('notifications').update({ is_read: true }).eq('user_id', star.id).select('id')
    expect((await read(fan)).data).toEqual([])
    expect((await read(star)).data).toHaveLength(1)
    expect(
      await outcome(star.client.from('notifications').update({ type: 'x' }).gt('id', 0)),
    ).toMatch(/^42501 /)
  })

  test('a device follows its last member and signs out while the second factor is due', async () => {
    const member = await newMember(backend)
    const claim = (who: Member) =>
      who.client.rpc('claim_push_token', { p_token: 'device-1', p_device_type: 'android' })
    const tokens = async () =>
      (await operator(backend).from('push_tokens').select('user_id').throwOnError()).data
    await claim(bob).throwOnError()
    await claim(member).throwOnError()
    expect(await tokens()).toEqual([{ user_id: member.id }])

    const signOut = (who: Member) =>
      who.client.from('push_tokens').delete().eq('expo_push_token', 'device-1').throwOnError()
    await signOut(bob)
    expect(await tokens()).toHaveLength(1)
    await signOut(await oweSecondFactor(backend, member))
    expect(await tokens()).toEqual([])
  })
})

describe('announcements', () => {
  const write = (values: object) =>
    operator(backend).from('announcements').insert(values).select('id').single()

  test('reach every member until dismissed', async () => {
    const { data } = await write({
      title: '新功能',
      body: '內容',
      link_type: 'url',
      link_value: 'x',
    })
    const id = data!.id
    expect(await unread(blocked)).toContainEqual({
      type: 'announcement',
      payload: { announcement_id: id, message: '新功能' },
    })
    const active = async () => (await alice.client.rpc('get_active_announcement')).data
    expect(await active()).toMatchObject({ id, title: '新功能', image_url: null })
    const click = (source: string) =>
      alice.client.rpc('record_announcement_click', { p_id: id, p_source: source })
    expect(await outcome(click('popup'))).toBe('ok')
    for (let time = 0; time < 2; time++) {
      expect(await outcome(alice.client.rpc('dismiss_announcement', { p_id: id }))).toBe('ok')
    }
    expect(await active()).toBeNull()
    const kept = await alice.client.rpc('get_announcement', { p_id: id })
    expect(kept.data).toMatchObject({ id })
  })

  test.each([
    [{ title: ' ', body: 'b' }, 'title 不可空'],
    [{ title: 't', body: '' }, 'body 不可空'],
    [{ title: 't', body: 'b', expires_at: '2020-01-01' }, '下架時間必須是未來時間'],
    [{ title: 't', body: 'b', link_type: 'shop', link_value: 'x' }, 'link_type 不合法'],
    [{ title: 't', body: 'b', link_type: 'post' }, '選了連結類型就要填目標（ID 或網址）'],
  ])('operators cannot publish %j', async (values, message) => {
    expect(await outcome(write(values))).toBe(`P0001 ${message}`)
  })
})

describe('categories', () => {
  test.each([
    [{ code: 'new', label: 'New', region: 'eu' }, 'region 只能是 cn/jp/us/ip/other'],
    [
      { code: 'New!', label: 'New', region: 'us' },
      'code 格式不合（小寫英數與底線、開頭英數、長度 1-31）',
    ],
    [{ code: 'new', label: ' ', region: 'us' }, 'label 不可空'],
    [{ code: 'figma', label: 'figma', region: 'jp' }, 'code figma 已存在'],
  ])('moderators cannot add %j', async (row, message) => {
    expect(await outcome(operator(backend).from('categories').insert(row))).toBe(`P0001 ${message}`)
  })

  test('the built-in ones stay as they are; everyone reads them', async () => {
    const change = (values: object) =>
      operator(backend).from('categories').update(values).eq('code', 'figma')
    expect(await outcome(change({ label: 'x' }))).toBe('P0001 內建分類不可修改')
    expect(await outcome(change({ active: false }))).toBe('P0001 內建分類不可停用')
    const { count } = await visitor(backend)
      .from('categories')
      .select('*', { count: 'exact', head: true })
      .eq('builtin', true)
    expect(count).toBe(124)
  })
})

describe('appeals', () => {
  const appeal = (who: Member, kind: string, reason = 'please', ref: string | null = null) =>
    outcome(who.client.rpc('submit_appeal', { p_kind: kind, p_ref_id: ref, p_reason: reason }))
  const decide = (who: Member, status: string) =>
    operator(backend)
      .from('appeals')
      .update({ status, resolve_note: 'note' })
      .match({ user_id: who.id, status: 'pending' })
      .throwOnError()

  test('need a sanction and a reason', async () => {
    expect(await appeal(bob, 'ban', ' \n')).toBe('P0001 請填寫申訴內容')
    expect(await appeal(bob, 'ban')).toBe('P0001 目前沒有停權，無需申訴')
    expect(await appeal(bob, 'trade_freeze')).toBe('P0001 目前沒有人工凍結，無需申訴')
    expect(await appeal(bob, 'abandonment')).toBe('P0001 abandonment 申訴需指定被標記的案件')
    expect(await appeal(bob, 'abandonment', 'no', alice.id)).toBe(
      'P0001 找不到針對你且已成立的棄單標記，無法申訴',
    )
  })

  test('one at a time, two a round, and a new ban opens a new round', async () => {
    const member = await newMember(backend)
    await ban(backend, member)
    for (let round = 0; round < 2; round++) {
      expect(await appeal(member, 'ban')).toBe('ok')
      expect(await appeal(member, 'ban')).toBe('P0001 已有審核中的申訴，請等待結果')
      await decide(member, 'rejected')
    }
    expect(await appeal(member, 'ban')).toBe('P0001 同一處分最多申訴兩次')

    const sanction = (on: boolean) =>
      operator(backend)
        .from('profiles')
        .update({ is_banned: on })
        .eq('id', member.id)
        .throwOnError()
    await sanction(false)
    await sanction(true)
    expect(await appeal(member, 'ban')).toBe('ok')
    await decide(member, 'approved')
    expect(await outcome(follow(member, bob))).toBe('ok')
    const { data } = await member.client
      .from('appeals')
      .select('status, resolve_note')
      .order('created_at', { ascending: false })
      .limit(1)
      .throwOnError()
    expect(data).toEqual([{ status: 'approved', resolve_note: 'note' }])
  })

  test('close when the sanction ends in another way', async () => {
    const member = await newMember(backend)
    await ban(backend, member)
    await appeal(member, 'ban')
    await operator(backend)
      .from('profiles')
      .update({ is_banned: false })
      .eq('id', member.id)
      .throwOnError()
    const { data } = await member.client.from('appeals').select('status').throwOnError()
    expect(data).toEqual([{ status: 'closed' }])
  })
})

describe('deleting an account', () => {
  test('takes everything along that others do not need', async () => {
    const leaving = await newMember(backend, { username: 'leaving' })
    const post = await publish(leaving, 'bye')
    const kept = await publish(bob, 'mine')
    await follow(leaving, bob).throwOnError()
    await follow(bob, leaving).throwOnError()
    await bob.client
      .from('subscriptions')
      .insert({ subscriber_id: bob.id, target_type: 'profile', target_id: leaving.id })
      .throwOnError()
    await leaving.client
      .from('post_likes')
      .insert({ post_id: kept, user_id: leaving.id })
      .throwOnError()
    await leaving.client
      .from('comments')
      .insert({ post_id: kept, author_id: leaving.id, body: 'nice' })
      .throwOnError()
    await leaving.client
      .from('reports')
      .insert({ reporter_id: leaving.id, target_type: 'post', target_id: kept, reason: '其他' })
      .throwOnError()

    expect(await outcome(leaving.client.rpc('delete_account'))).toBe('ok')

    const everything = operator(backend)
    const rows = async (table: string, column: string, value: string) =>
      (await everything.from(table).select().eq(column, value).throwOnError()).data
    expect(await rows('profiles', 'id', leaving.id)).toEqual([])
    expect(await rows('posts', 'id', post)).toEqual([])
    expect(await rows('follows', 'followee_id', leaving.id)).toEqual([])
    expect(await rows('subscriptions', 'target_id', leaving.id)).toEqual([])
    expect(await rows('notifications', 'payload->>actor_id', leaving.id)).toEqual([])
    expect(await rows('reports', 'target_id', kept)).toMatchObject([{ reporter_id: null }])
    expect(await rows('posts', 'id', kept)).toMatchObject([{ like_count: 0, comment_count: 0 }])

    // The token still works for a while; it reads, and writes nothing.
    expect((await leaving.client.rpc('get_my_profile')).data).toEqual([])
    expect(await outcome(follow(leaving, bob))).toMatch(/^42501 /)
  })
})

describe('files', () => {
  const upload = (who: AnyClient, path: string, bucket = 'post-images') =>
    who.storage
      .from(bucket)
      .upload(path, new Uint8Array([0xff, 0xd8]), { contentType: 'image/jpeg', upsert: false })

  test('lie in the own folder and are never overwritten', async () => {
    expect((await upload(bob.client, `${bob.id}/a.jpg`)).error).toBeNull()
    expect((await upload(bob.client, `${bob.id}/a.jpg`)).error).not.toBeNull()
    for (const [path, bucket] of [
      [`${alice.id}/b.jpg`, 'post-images'],
      [`${bob.id}/deeper/b.jpg`, 'post-images'],
      [`${bob.id}/b.jpg`, 'contest-images'],
    ] as const) {
      expect((await upload(bob.client, path, bucket)).error?.message).toMatch(/row-level security/)
    }
    const removed = await alice.client.storage.from('post-images').remove([`${bob.id}/a.jpg`])
    expect(removed.data).toEqual([])
    const listed = await bob.client.storage.from('post-images').list(bob.id)
    expect(listed.data?.map((file) => file.name)).toEqual(['a.jpg'])
  })

  test('banned members upload none', async () => {
    const { error } = await upload(banned.client, `${banned.id}/a.jpg`)
    expect(error?.message).toMatch(/row-level security/)
  })
})
