import { buildDisplayComments, type CommentRecord } from '@/lib/post/comments'

jest.mock('@/lib/core/backend/supabase', () => ({ supabase: {} }))

const comment = (id: string, parent_id: string | null = null) =>
  ({ id, parent_id }) as unknown as CommentRecord

/** In the order in which they were written: two threads, and a reply whose thread is gone. */
const COMMENTS = [
  comment('a'),
  comment('b'),
  comment('b1', 'b'),
  comment('a1', 'a'),
  comment('lost', 'gone'),
  comment('a2', 'a'),
]

test.each([
  [[], ['a 2', 'b 1', '> lost']],
  [['a'], ['a 2', '> a1', '> a2', 'b 1', '> lost']],
  [
    ['b', 'gone'],
    ['a 2', 'b 1', '> b1', '> lost'],
  ],
])('replies show in opened threads, or if their thread is gone: %j', (opened, rows) => {
  const shown = buildDisplayComments(COMMENTS, new Set(opened))
  expect(shown.map((row) => (row.isReply ? `> ${row.id}` : `${row.id} ${row.replyCount}`))).toEqual(
    rows,
  )
})
