/**
 * @jest-environment <rootDir>/dev/testing/backendEnvironment.js
 */
import { START_TIMEOUT, startBackend, type TestBackend } from '@/dev/testing/backend'

import { addPost, addPosts, newMember, newMembers, outcome, type Member } from './members'

let backend: TestBackend
let author: Member, reader: Member
beforeAll(async () => {
  backend = await startBackend()
  ;({ author, reader } = await newMembers(backend, 'author', 'reader'))
}, START_TIMEOUT)
afterAll(() => backend.close())

describe('saves, shelves and templates', () => {
  test('saves are private', async () => {
    const post = await addPost(backend, author)
    const save = () =>
      reader.client.from('saved_posts').insert({ post_id: post, user_id: reader.id })
    expect(await outcome(save())).toBe('ok')
    expect(await outcome(save())).toMatch(/^23505 /)
    const { data } = await author.client.from('saved_posts').select().throwOnError()
    expect(data).toEqual([])
  })

  test('shelves hold only posts of their owner, up to the limits', async () => {
    const member = await newMember(backend)
    const shelf = (name: string) =>
      member.client
        .from('post_shelves')
        .insert({ owner_id: member.id, name, sort_order: 0 })
        .select('id')
        .single()
    const { id } = (await shelf('0')).data!
    expect(await outcome(shelf('0'))).toMatch(/^23505 /)
    for (let n = 1; n < 20; n++) expect(await outcome(shelf(String(n)))).toBe('ok')
    expect(await outcome(shelf('20'))).toBe('P0001 展示櫃數量已達上限（最多 20 個）')

    const put = (posts: string[], who = member) =>
      who.client
        .from('post_shelf_items')
        .insert(posts.map((post_id) => ({ shelf_id: id, post_id })))
    const posts = await addPosts(backend, member, 501)
    expect(await outcome(put([await addPost(backend, author)]))).toMatch(/^42501 /)
    expect(await outcome(put(posts.slice(0, 1), reader))).toMatch(/^42501 /)
    expect(await outcome(put(posts.slice(0, 500)))).toBe('ok')
    expect(await outcome(put(posts.slice(500)))).toBe('P0001 此展示櫃收藏已達上限（500）')
  })

  test('templates are private, ten at most', async () => {
    const member = await newMember(backend)
    const template = (name: string) =>
      member.client.from('post_templates').insert({ owner_id: member.id, name, sort_order: 0 })
    for (let n = 0; n < 10; n++) expect(await outcome(template(`t${n}`))).toBe('ok')
    expect(await outcome(template('t10'))).toBe('P0001 發文模板已達上限（最多 10 個）')
    const rename = (who: Member, name: string) =>
      who.client
        .from('post_templates')
        .update({ name })
        .match({ owner_id: member.id, name: 't0' })
        .select('id')
    expect((await rename(reader, 'x')).data).toEqual([])
    expect(await outcome(rename(member, 't1'))).toMatch(/^23505 /)
    expect((await rename(member, 'T1')).data).toHaveLength(1)
  })
})
