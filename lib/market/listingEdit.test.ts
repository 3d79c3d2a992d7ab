import {
  formOf,
  listingDiff,
  mergeStoredChanges,
  type EditedListing,
} from '@/lib/market/listingEdit'

const listing = (changes: Partial<EditedListing>, ...photos: string[]): EditedListing => ({
  id: 'listing',
  seller_id: 'seller',
  price: 500,
  negotiable: true,
  authenticity: 'official',
  box_condition: null,
  opened_state: 'used',
  box_state: null,
  disclosures: [],
  trade_methods: ['meetup', 'seven_eleven'],
  meetup_area: '台北市',
  description: 'Old',
  moderated_at: null,
  custom_name: 'Knight',
  catalog_items: null as unknown as EditedListing['catalog_items'],
  listing_images: photos.map((storage_path, sort_order) => ({ storage_path, sort_order })),
  ...changes,
})
const pathsOf = ({ photos }: ReturnType<typeof formOf>) =>
  photos.map(({ storedPath, uri }) => storedPath ?? uri)

test('two phones edit one listing: each keeps what the other changed', () => {
  const opened = listing({}, 'a', 'b', 'c')
  const [a, b, c] = formOf(opened).photos
  const methods = ['seven_eleven', 'meetup']
  const form = { ...formOf(opened), price: '450', methods, photos: [c!, { uri: 'new' }, a!, b!] }
  const theirs = listing({ price: 900, description: 'New', negotiable: false }, 'a', 'c', 'd')

  const followed = mergeStoredChanges(form, opened, theirs, new Map())
  expect(pathsOf(followed)).toEqual(['c', 'new', 'a', 'd'])
  expect(followed.methods).toEqual(methods)
  // Both changed the price: the diff starts from the other phone's price.
  expect(listingDiff(theirs, followed)).toEqual([
    { field: 'price', before: 900, after: 450 },
    { field: 'images', before: 3, after: 4 },
  ])
  expect(
    listingDiff(theirs, mergeStoredChanges(formOf(opened), opened, theirs, new Map())),
  ).toEqual([])
})

test('a field that was only reordered takes the new value from the other phone', () => {
  const opened = listing({ disclosures: ['sticky', 'yellowing'] })
  const form = { ...formOf(opened), disclosures: ['yellowing', 'sticky'] }
  const theirs = listing({ disclosures: ['sticky'] })
  expect(mergeStoredChanges(form, opened, theirs, new Map()).disclosures).toEqual(['sticky'])
})

test('an unanswered save that was stored leaves nothing to save, and can be reverted', () => {
  const opened = listing({}, 'a')
  const form = { ...formOf(opened), price: '300', photos: [{ uri: 'new' }] }
  const stored = listing({ price: 300 }, 'sent')
  const followed = mergeStoredChanges(form, opened, stored, new Map([['new', 'sent']]))
  expect(listingDiff(stored, followed)).toEqual([])
  expect(listingDiff(stored, { ...followed, price: '500' })).toHaveLength(1)
})
