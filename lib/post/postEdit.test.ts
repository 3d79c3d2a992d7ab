import { decideAfterDeleteFromEdit } from '@/lib/post/postEdit'

jest.mock('@/lib/core/backend/supabase', () => ({ supabase: {} }))

const TABS = { name: '(tabs)' }
const EDIT = { name: 'post/edit/[id]', params: { id: 'p' } }
const detail = (id: string) => ({ name: 'post/[id]', params: { id } })

test.each([
  ['over its own screen', [TABS, detail('p'), EDIT], { kind: 'pop', count: 2 }],
  ['over another post', [TABS, detail('q'), EDIT], { kind: 'pop', count: 1 }],
  ['from a card', [TABS, EDIT], { kind: 'pop', count: 1 }],
  ['with nothing below its screen', [detail('p'), EDIT], { kind: 'home' }],
  ['alone', [EDIT], { kind: 'home' }],
])('where the form of a deleted post leads: %s', (_, routes, way) => {
  expect(decideAfterDeleteFromEdit(routes, routes.length - 1, 'p')).toEqual(way)
})
