import {
  pickCatalogCover,
  resolveCatalogCover,
  type CoverCandidate,
} from '@/lib/collection/catalogCover'

const post = (postId: string, values: Partial<CoverCandidate> = {}): CoverCandidate => ({
  postId,
  createdAt: '2026-01-01T00:00:00Z',
  engagement: 1,
  postType: 'photo',
  profileOnly: false,
  username: 'mei',
  cover: { thumb: 'path' },
  ...values,
})
const UNFIT = [
  post('sensitive', { engagement: 9, cover: { thumb: 'path', isNsfw: true } }),
  post('hidden', { engagement: 9, profileOnly: true }),
  post('talk', { engagement: 9, postType: 'general' }),
  post('bare', { engagement: 9, cover: { thumb: null } }),
]

test.each([
  ['more popular', [post('a'), post('b', { engagement: 2 })], 'b'],
  ['newer', [post('a'), post('b', { createdAt: '2026-02-01T00:00:00Z' })], 'b'],
  ['first by its id', [post('b'), post('a')], 'a'],
  ['first by its id if a date is invalid', [post('b'), post('a', { createdAt: '?' })], 'a'],
  ['allowed as a cover', [...UNFIT, post('a')], 'a'],
])('the cover is the post that is %s', (_, posts, best) => {
  expect(pickCatalogCover(posts)?.postId).toBe(best)
})

test("a product shows the maker's picture, its own posts, another version's, or none", () => {
  const others = [
    { versionId: 'red', versionLabel: 'Red', candidates: [post('shared')] },
    { versionId: 'blue', versionLabel: 'Blue', candidates: [post('shared'), ...UNFIT] },
  ]
  const choose = (officialImageUrl: string | null, own: CoverCandidate[], rest = others) =>
    resolveCatalogCover({ officialImageUrl, own, others: rest })
  expect(choose('https://maker', [post('a')])).toEqual({ kind: 'official', url: 'https://maker' })
  expect(choose('', [post('a')])).toMatchObject({ post: { postId: 'a' }, borrowedFrom: null })
  expect(choose(null, UNFIT)).toMatchObject({
    post: { postId: 'shared' },
    borrowedFrom: { versionId: 'red', versionLabel: 'Red' },
  })
  expect(choose(null, UNFIT, [])).toEqual({ kind: 'placeholder' })
})
