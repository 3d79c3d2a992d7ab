import {
  isPublicMarketUnavailable,
  publicListingsParams,
  publicListingTile,
} from '@/lib/market/publicListings'

test.each([
  ['   ', null],
  [`  ${'a'.repeat(250)}`, 'a'.repeat(200)],
  // Cutting inside the emoji would leave half a character, which the backend refuses.
  [`${'a'.repeat(199)}🤖`, 'a'.repeat(199)],
])('%j is searched as %j', (q, sent) => expect(publicListingsParams({ q }).p_q).toBe(sent))

test.each([
  [0, 1],
  [61, 60],
  [20.9, 20],
])('the page size %d is sent as %i', (limit, sent) =>
  expect(publicListingsParams({}, null, limit).p_limit).toBe(sent),
)

test.each([
  [{ code: 'PGRST202' }, true],
  [{ code: '42501' }, true],
  [{ message: 'Permission denied for function get_public_listing' }, true],
  [{ message: 'function public.x(uuid) does not exist' }, true],
  [new TypeError('Network request failed'), false],
  [null, false],
])("%o means that signed-out readers can't use the market: %s", (error, isClosed) =>
  expect(isPublicMarketUnavailable(error)).toBe(isClosed),
)

test('a tile shows the first photo, and the listing’s own name if the catalog has none', () => {
  const images = [
    { storage_path: 'second', sort_order: 2 },
    { storage_path: 'first', sort_order: 0 },
  ]
  const listing = { id: 'a', price: 5, created_at: '', status: 'active' }
  expect(
    publicListingTile({ ...listing, images, custom_name: 'Fox', catalog_scale: '1/6' }),
  ).toMatchObject({ thumb: 'first', name: 'Fox', scale: '1/6' })
})
