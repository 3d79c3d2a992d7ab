import { render } from '@testing-library/react-native'
import { Image } from 'expo-image'

import { CommentRow } from '@/components/post/CommentRow'
import type { DisplayComment } from '@/lib/post/comments'

test('a row that the list uses again drops the photo of its last comment', () => {
  const row = (image_path: string) => (
    <CommentRow
      comment={{ id: 'c', author_id: 'a', image_path, created_at: '2026-01-01' } as DisplayComment}
      currentUid={undefined}
      now={0}
      expanded={false}
      deletePending={false}
      actions={{} as Parameters<typeof CommentRow>[0]['actions']}
    />
  )
  const view = render(row('one.jpg'))
  const key = () => view.UNSAFE_getByType(Image).props.recyclingKey
  const first = key()
  expect(first).toBeTruthy()
  view.rerender(row('two.jpg'))
  expect(key()).not.toBe(first)
})
