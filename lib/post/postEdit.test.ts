import { decideAfterDeleteFromEdit } from '@/lib/post/postEdit'

jest.mock('@/lib/core/backend/supabase', () => ({ supabase: {} }))

const TABS = { name: '(tabs)' }
const EDIT = { name: 'post/edit/[id]', params: { id: 'p' } }
const detail = (id: string) => ({ name: 'post/[id]', params: { id } })

test.each([
  ['the post is below it', [TABS, detail('p'), EDIT], { kind: 'pop', count: 2 }],
  ['another post is below it', [TABS, detail('q'), EDIT], { kind: 'pop', count: 1 }],
  ['only the tabs are below it', [TABS, EDIT], { kind: 'pop', count: 1 }],
  ['the post is below it, and nothing else', [detail('p'), EDIT], { kind: 'home' }],
  ['nothing is below it', [EDIT], { kind: 'home' }],
])('where to go from the form of a deleted post, if %s', (_, routes, way) => {
  expect(decideAfterDeleteFromEdit(routes, routes.length - 1, 'p')).toEqual(way)
})
