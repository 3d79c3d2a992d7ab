/**
 * @jest-environment <rootDir>/dev/testing/backendEnvironment.js
 */
import { START_TIMEOUT, startBackend, type TestBackend } from '@/dev/testing/backend'

import {
  addPost,
  addPosts,
  ban,
  follow,
  idsOf,
  like,
  newMember,
  newMembers,
  operator,
  visitor,
  type Member,
} from './members'

let backend: TestBackend
let author: Member, reader: Member
beforeAll(async () => {
  backend = await startBackend()
  const members = await newMembers(backend, 'author', 'reader', 'banned')
  ;({ author, reader } = members)
  await ban(backend, members.banned)
}, START_TIMEOUT)
afterAll(() => backend.close())

describe('feeds', () => {
  let member: Member
  let mine: string[]
  beforeAll(async () => {
    member = await newMember(backend)
    // All posts have the same time, so only the id decides about their order.
    mine = await addPosts(backend, member, 45, { categories: ['hexagear'], scale: '1/24' })
  })

  test.each(['newest', 'activity'])('%s: pages neither skip nor repeat posts', async (sort) => {
    const seen: string[] = []
    let cursor: { id: string; sort_val: string } | undefined
    for (;;) {
      const { data } = await reader.client
        .rpc('get_discover_sorted_posts_keyset', {
          p_sort: sort,
          p_limit: 10,
          p_cursor_val: cursor?.sort_val,
          p_cursor_id: cursor?.id,
        })
        .throwOnError()
      seen.push(...idsOf(data))
      cursor = data.at(-1)
      if (data.length < 10) break
    }
    expect(new Set(seen).size).toBe(seen.length)
    expect(seen).toEqual(expect.arrayContaining(mine))
  })

  test('a random order depends only on the seed and contains every post once', async () => {
    const page = async (seed: string, offset: number, filter: object = {}) =>
      idsOf(
        (
          await reader.client
            .rpc('get_discover_random_posts', {
              p_seed: seed,
              p_limit: 10,
              p_offset: offset,
              ...filter,
            })
            .throwOnError()
        ).data,
      )
    const pages = async (seed: string, filter: object) => {
      const all: string[] = []
      for (let offset = 0; offset % 10 === 0 && offset === all.length; offset += 10) {
        all.push(...(await page(seed, offset, filter)))
      }
      return all
    }
    const filter = { p_cat: 'hexagear', p_scale: '1/24' }
    const first = await pages('one', filter)
    expect([...first].sort()).toEqual([...mine].sort())
    expect(await pages('one', filter)).toEqual(first)
    expect(await pages('two', filter)).not.toEqual(first)
    expect(await page('one', 0)).toHaveLength(10)
  })

  test('public pages reach every post in every order', async () => {
    for (const sort of ['newest', 'activity', 'hot', 'random']) {
      const seen: string[] = []
      let cursor: unknown = null
      do {
        const { data } = await visitor(backend)
          .rpc('get_public_web_posts', { p_sort: sort, p_cursor: cursor, p_cat: 'hexagear' })
          .throwOnError()
        seen.push(...idsOf(data.items))
        cursor = data.next_cursor
      } while (cursor)
      expect([sort, [...seen].sort()]).toEqual([sort, [...mine].sort()])
    }
  })

  test('the hot page starts with popular posts, and takes search terms literally', async () => {
    const post = await addPost(backend, author, {
      caption: '100% hand_painted',
      categories: ['wave'],
    })
    await addPost(backend, author, { caption: '100 hand painted', categories: ['wave'] })
    await like(reader, post).throwOnError()
    const hot = async (filter: object) =>
      (await reader.client.rpc('get_discover_hot_posts', filter).throwOnError()).data
    expect((await hot({ p_cat: 'wave' }))[0]).toEqual({
      id: post,
      thumb: `${author.id}/cover.jpg`,
      crop: null,
      multi: false,
      img_w: 800,
      img_h: 600,
      is_nsfw: false,
      caption: '100% hand_painted',
    })
    expect(idsOf(await hot({ p_search: '100% HAND_' }))).toEqual([post])
  })

  test('the news account is left out unless a filter is set', async () => {
    const config = await visitor(backend).rpc('get_discover_hot_posts')
    expect(config.error?.code).toBe('42501')
    const { data: user, error } = await operator(backend).auth.admin.createUser({
      id: '00000000-0000-4000-8000-000000000002',
      email: 'news@example.com',
      email_confirm: true,
    })
    expect(error).toBeNull()
    const news = { ...member, id: user.user!.id }
    await operator(backend)
      .from('profiles')
      .insert({ id: news.id, username: 'news', main_categories: ['other'] })
      .throwOnError()
    const post = await addPost(backend, news, { categories: ['news_only'] })
    const read = async (filter: object) =>
      idsOf((await reader.client.rpc('get_discover_hot_posts', filter).throwOnError()).data)
    expect(await read({ p_limit: 100 })).not.toContain(post)
    expect(await read({ p_cat: 'news_only' })).toEqual([post])
  })

  test('the following tab holds the posts of followees, with their pictures', async () => {
    const fan = await newMember(backend)
    const post = await addPost(backend, author)
    await follow(fan, author).throwOnError()
    const { data } = await fan.client
      .from('following_posts')
      .select('id, author_id, profiles!posts_author_id_fkey(username), post_images(storage_path)')
      .eq('status', 'active')
      .order('created_at', { ascending: false })
      .throwOnError()
    expect(data[0]).toEqual({
      id: post,
      author_id: author.id,
      profiles: { username: 'author' },
      post_images: [{ storage_path: `${author.id}/cover.jpg` }],
    })
    expect(new Set(data.map((row) => row.author_id))).toEqual(new Set([author.id]))
  })

  test('categories are counted', async () => {
    const { data } = await reader.client.rpc('get_category_usage_counts').throwOnError()
    expect(data).toContainEqual({ category: 'hexagear', cnt: 45 })
    const categories = await visitor(backend).rpc('get_public_web_categories')
    expect(categories.data).toHaveLength(124)
  })
})

describe('profiles for guests', () => {
  test('show public data and counts; banned members have none', async () => {
    const read = async (args: object) =>
      (await visitor(backend).rpc('get_public_web_profile', args).throwOnError()).data
    const profile = await read({ p_user: null, p_username: 'author' })
    expect(profile).toMatchObject({
      profile: { id: author.id, username: 'author', main_categories: ['figma'] },
      stats: { following: 0, receivedLikes: expect.any(Number) },
      links: [],
    })
    expect(Object.keys(profile.profile)).not.toContain('birth_year')
    expect(await read({ p_username: 'banned' })).toBeNull()
    expect(await read({ p_username: 'nobody' })).toBeNull()
    const users = await visitor(backend).rpc('get_public_web_users', { p_search: 'AUTH' })
    expect(users.data.items).toMatchObject([{ id: author.id, username: 'author' }])
  })
})
