/**
 * @jest-environment <rootDir>/dev/testing/backendEnvironment.js
 */
import { START_TIMEOUT, startBackend, type TestBackend } from '@/dev/testing/backend'
import { signIn } from '@/dev/testing/phone'
import { fetchFeaturedOrders } from '@/lib/group-orders/browse'
import { newMember, operator } from '@/supabase/tests/members'
import { add, addCatalogItem } from '@/supabase/tests/rows'

jest.mock('@/lib/core/backend/supabase', () => jest.requireActual('@/dev/testing/phone'))

let backend: TestBackend
beforeAll(async () => {
  backend = await startBackend()
}, START_TIMEOUT)
afterAll(() => backend.close())

const inDays = (days: number) => new Date(Date.now() + days * 86_400_000).toISOString()

test('promoted orders come first, then those of founding organizers, none twice', async () => {
  const founder = await newMember(backend)
  const other = await newMember(backend)
  signIn(other)
  await operator(backend)
    .from('profiles')
    .update({ founding_host: true })
    .eq('id', founder.id)
    .throwOnError()
  const order = (organizer_id: string, title: string, values: object = {}) =>
    add(backend, 'group_orders', {
      organizer_id,
      title,
      unit_price: 10,
      payment_methods: ['cod'],
      close_at: inDays(3),
      visibility: 'public',
      ...values,
    })
  await order(founder.id, 'late', { close_at: inDays(9) })
  await order(founder.id, 'soon')
  await order(founder.id, 'promoted founder', { featured_until: inDays(1), featured_weight: 1 })
  await order(founder.id, 'over', { close_at: inDays(-1), featured_until: inDays(1) })
  await order(other.id, 'promoted', { featured_until: inDays(1), featured_weight: 2 })
  await order(other.id, 'promoted before', { featured_until: inDays(-1) })
  const club = await order(other.id, 'of a category', { featured_until: inDays(1) })
  const robot = await addCatalogItem(backend, 'Robot', { category: 'gunpla' })
  await add(backend, 'group_order_items', {
    group_order_id: club,
    title: 'Robot',
    unit_price: 10,
    sort_order: 0,
    catalog_item_id: robot,
  })

  const titles = async (cat: string | null) =>
    (await fetchFeaturedOrders({ cat, scale: null }, new AbortController().signal)).map(
      ({ title }) => title,
    )
  expect(await titles(null)).toEqual([
    'promoted',
    'promoted founder',
    'of a category',
    'soon',
    'late',
  ])
  expect(await titles('gunpla')).toEqual(['of a category'])
})
