import { act, fireEvent, render, screen } from '@testing-library/react-native'
import type { GestureType } from 'react-native-gesture-handler'
import { fireGestureHandler, getByGestureTestId } from 'react-native-gesture-handler/jest-utils'

import { FeedCard, type FeedCardProps } from '@/components/feed/FeedCard'
import { PLAIN_POST } from '@/dev/testing/plainPost'
import '@/lib/core/texts/i18n'
import type { PostRecord } from '@/lib/post/postRecords'

const POST: PostRecord = {
  ...PLAIN_POST,
  id: 'p1',
  author_id: 'mika',
  caption: 'Hello',
  categories: ['mafex'],
  hashtags: ['MAFEX', 'dawn'],
  scale: '1/12',
  profiles: { username: 'mika_1', display_name: 'Mika', avatar_url: null },
  post_images: [{ storage_path: 'a.jpg', width: 400, height: 400, crop: null, sort_order: 0 }],
}

const callbacks = {
  onOpenDetail: jest.fn(),
  onOpenComment: jest.fn(),
  onOpenPostMenu: jest.fn(),
  onOpenAuthor: jest.fn(),
  onLike: jest.fn(),
  onSave: jest.fn(),
  onShowLikers: jest.fn(),
  onOpenSaleModal: jest.fn(),
  onShare: jest.fn(),
  onDismissCategoryHint: jest.fn(),
}
const STILL = {
  ...callbacks,
  uid: 'reader',
  cardW: 400,
  likePending: false,
  showCategoryHint: false,
}

const card = (post: Partial<PostRecord> = {}, props: Partial<FeedCardProps> = {}) => (
  <FeedCard {...STILL} {...props} item={{ ...POST, ...post }} />
)

beforeEach(() => {
  jest.clearAllMocks()
  jest.useFakeTimers()
})
afterEach(() => jest.useRealTimers())

test('a like renders only the liked card again', () => {
  const drawn = new Set<string>()
  const watched = (post: PostRecord): PostRecord =>
    Object.defineProperty({ ...post }, 'is_nsfw', { get: () => drawn.add(post.id).size === 0 })
  const posts = ['p1', 'p2', 'p3'].map((id) => watched({ ...POST, id }))
  const list = () => (
    <>
      {posts.map((post) => (
        <FeedCard key={post.id} {...STILL} item={post} />
      ))}
    </>
  )
  render(list())
  expect(drawn.size).toBe(3)

  posts[1] = watched({ ...POST, id: 'p2', liked_by_me: true, like_count: 1 })
  drawn.clear()
  screen.rerender(list())
  expect([...drawn]).toEqual(['p2'])
  expect(screen.getByLabelText('1 個讚')).toBeTruthy()
})

test.each([
  ['not yet liked', {}, false, [['p1', false]]],
  ['already liked', { liked_by_me: true }, false, []],
  ['being liked', {}, true, []],
])('a double tap on a picture %s', (_state, post, likePending, calls) => {
  render(card(post, { likePending }))
  const tap = () => fireGestureHandler(getByGestureTestId('tap-layer') as GestureType)
  tap()
  tap()
  act(() => jest.runAllTimers())
  expect(callbacks.onLike.mock.calls).toEqual(calls)
  expect(callbacks.onOpenDetail).not.toHaveBeenCalled()
  tap()
  act(() => jest.runAllTimers())
  expect(callbacks.onOpenDetail).toHaveBeenCalledWith('p1')
})

test.each([
  ['reader', { for_sale: true, sale_price: 12800 }, '出售中 NT$12,800', null],
  ['mika', { for_sale: true, sale_negotiable: true }, '出售中・面議（可議）', '修改售價'],
  ['mika', {}, null, '標示出售'],
  ['reader', {}, null, null],
])('the sale line that is shown to %s for a post with %o', (uid, post, price, button) => {
  render(card(post, { uid }))
  const texts = ['出售中', '修改售價', '標示出售'].flatMap((start) =>
    screen.queryAllByText(new RegExp(`^${start}`)),
  )
  expect(texts).toHaveLength(Number(!!price) + Number(!!button))
  if (price) expect(screen.getByText(price)).toBeTruthy()
  if (button) fireEvent.press(screen.getByText(button))
  expect(callbacks.onOpenSaleModal).toHaveBeenCalledTimes(button ? 1 : 0)
})

test('chips can be pressed if the list handles them, and their hint needs a category chip', () => {
  const onOpenCategory = jest.fn()
  const onOpenTag = jest.fn()
  const hint = '點分類標籤，看同類擺拍'
  render(card({}, { onOpenCategory, onOpenTag, showCategoryHint: true }))
  fireEvent.press(screen.getByText('#MAFEX'))
  fireEvent.press(screen.getByText('#dawn'))
  fireEvent.press(screen.getByText('1/12'))
  expect(onOpenCategory).toHaveBeenCalledWith('mafex')
  expect(onOpenTag).toHaveBeenCalledWith('dawn')
  expect(screen.getByText(hint)).toBeTruthy()

  screen.rerender(card({}, { showCategoryHint: true }))
  expect(screen.queryByText(hint)).toBeNull()
  screen.rerender(card({ categories: [] }, { onOpenCategory, showCategoryHint: true }))
  expect(screen.queryByText(hint)).toBeNull()
})

test('a caption of more than three lines is cut until expanded, on each card separately', () => {
  const measure = (count: number) =>
    fireEvent(screen.getByText('Hello'), 'textLayout', {
      nativeEvent: { lines: Array.from({ length: count }, () => ({})) },
    })
  render(card())
  measure(3)
  expect(screen.queryByText('顯示更多')).toBeNull()

  screen.rerender(card({ id: 'p2' }))
  measure(4)
  measure(3)
  fireEvent.press(screen.getByText('顯示更多'))
  expect(screen.queryByText('顯示更多')).toBeNull()

  screen.rerender(card({ id: 'p3' }))
  measure(4)
  expect(screen.getByText('顯示更多')).toBeTruthy()
})

test('a post without author, caption or catalog item still renders', () => {
  render(
    card({
      profiles: undefined,
      caption: null,
      edited_at: '2026-01-02T00:00:00Z',
      post_catalog_tags: [{ catalog_items: null as never }],
    }),
  )
  expect(screen.getByText('玩家')).toBeTruthy()
  expect(screen.getByText('（已編輯）')).toBeTruthy()
  expect(screen.queryByText(/^@/)).toBeNull()
})
