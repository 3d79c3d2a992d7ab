/**
 * @jest-environment <rootDir>/dev/testing/backendEnvironment.js
 */
import { START_TIMEOUT, startBackend, type Client, type TestBackend } from '@/dev/testing/backend'
import { dropResponses } from '@/dev/testing/phone'
import { MAX_TEMPLATES, type PostTemplateFields } from '@/lib/compose/templateRules'
import { saveTemplate, templateSummary } from '@/lib/compose/templates'
import type { AuthOperation } from '@/lib/core/session/authOperation'
import { i18n } from '@/lib/core/texts/i18n'
import { newMember, type Member } from '@/supabase/tests/members'

const FIELDS: PostTemplateFields = {
  categories: ['figma'],
  scale: '1/6',
  caption: ' five! ',
  is_nsfw: false,
  profile_only: false,
  shelf_ids: [],
}

let backend: TestBackend
let member: Member
beforeAll(async () => {
  backend = await startBackend()
}, START_TIMEOUT)
afterAll(() => backend.close())
beforeEach(async () => {
  member = await newMember(backend)
})

const ask = jest.fn(async () => true)
const save = (name: string, fields = FIELDS, confirmOverwrite: () => Promise<boolean> = ask) => {
  const operation: AuthOperation = {
    userId: member.id,
    client: member.client as Client,
    isCurrent: () => true,
    assertCurrent: () => {},
  }
  return saveTemplate(operation, { name, fields, confirmOverwrite })
}
const stored = async () => {
  const { data } = await member.client
    .from('post_templates')
    .select('name, scale, sort_order')
    .order('sort_order')
  return data!
}

test('templates are added at the end, up to the limit; replacing one asks first', async () => {
  for (let n = 0; n < MAX_TEMPLATES; n++) expect(await save(`T${n}`)).toBe('created')
  expect(await save('one more')).toBe('limit')
  expect(ask).not.toHaveBeenCalled()

  expect(await save('T3', { ...FIELDS, scale: '1/12' })).toBe('overwritten')
  expect(await save('T4', { ...FIELDS, scale: '1/12' }, async () => false)).toBe('cancelled')
  expect((await stored()).slice(3, 5)).toEqual([
    { name: 'T3', scale: '1/12', sort_order: 3 },
    { name: 'T4', scale: '1/6', sort_order: 4 },
  ])
})

test('a template that another device renamed meanwhile is not overwritten', async () => {
  await save('A')
  const renamed = async () => {
    await member.client.from('post_templates').update({ name: 'B' }).eq('owner_id', member.id)
    return true
  }
  expect(await save('A', { ...FIELDS, scale: null }, renamed)).toBe('changed')
  expect(await stored()).toEqual([{ name: 'B', scale: '1/6', sort_order: 0 }])
})

test('a save that is sent twice creates one template', async () => {
  const { fetch } = globalThis
  globalThis.fetch = async (input, init) => {
    if (init?.method === 'POST' && String(input).includes('post_templates'))
      await fetch(input, init)
    return fetch(input, init)
  }
  ask.mockClear()
  expect(await save('Twice')).toBe('created')
  globalThis.fetch = fetch
  expect(ask).not.toHaveBeenCalled()
  expect(await stored()).toHaveLength(1)
})

test('a template that is stored counts as saved, even if every response was lost', async () => {
  dropResponses('/post_templates', 2)
  expect(await save('Unheard')).toBe('created')
  expect(await stored()).toHaveLength(1)
})

test('a template is described in one line', async () => {
  await i18n.changeLanguage('en')
  expect(templateSummary({ ...FIELDS, categories: ['a', 'b'] })).toBe(
    '2 categories · 1/6 · Caption 5 chars',
  )
  expect(templateSummary({ ...FIELDS, categories: [], scale: null, caption: ' ' })).toBe('(empty)')
})
