/**
 * @jest-environment <rootDir>/dev/testing/backendEnvironment.js
 */
import { START_TIMEOUT, startBackend, type TestBackend } from '@/dev/testing/backend'
import { dropResponses, failRequests, reconnect, signIn } from '@/dev/testing/phone'
import { UnknownOutcomeError } from '@/lib/core/backend/writes'
import { hasShapeOf } from '@/lib/core/forms/drafts'
import { formSender } from '@/lib/core/forms/formSender'
import { GROUP_ORDER } from '@/lib/group-orders/opening'
import { EXAMPLE_ORDER, newItem, startForm, type OrderForm } from '@/lib/group-orders/orderForm'
import { newMember, operator, type Member } from '@/supabase/tests/members'

jest.mock('@/lib/core/backend/supabase', () => jest.requireActual('@/dev/testing/phone'))
jest.mock('expo-crypto', () => ({ randomUUID: jest.requireActual('node:crypto').randomUUID }))
jest.mock('expo-image-manipulator', () => jest.requireActual('@/dev/testing/smallPictures'))

let backend: TestBackend
let organizer: Member

beforeAll(async () => {
  backend = await startBackend()
  organizer = await newMember(backend)
  signIn(organizer)
  await operator(backend)
    .from('group_order_organizers')
    .insert({ user_id: organizer.id })
    .throwOnError()
}, START_TIMEOUT)
afterEach(reconnect)
afterAll(() => backend.close())

const photo = { uri: 'file:///photo', width: 400, height: 300 }
const form = (values: Partial<OrderForm> = {}): OrderForm => ({
  ...startForm(Date.now()),
  title: ' Summer figures ',
  items: [newItem({ title: 'Mecha', price: '12.4', maxQty: '5', image: photo })],
  descImages: [photo],
  ...values,
})

const orders = async () => {
  const { data } = await organizer.client
    .from('group_orders')
    .select('id, title, group_order_items(unit_price, max_qty), group_order_images(storage_path)')
    .order('created_at')
    .throwOnError()
  return data
}

test('a saved form is recognised as a draft', () => {
  const drafted = form({ orderScale: '1/100', vis: 'group', groupId: 'g', invitees: ['mei'] })
  expect(hasShapeOf(JSON.parse(JSON.stringify(drafted)), EXAMPLE_ORDER)).toBe(true)
})

test('an order whose response was lost is opened once, with the values first sent', async () => {
  dropResponses('create_group_order_with_items')
  const id = await formSender(GROUP_ORDER).send(form(), organizer.id)

  // The connection is down for longer: the member is told, and tries again later.
  const sender = formSender(GROUP_ORDER)
  failRequests(['create_group_order_with_items', 'reply'])
  await expect(sender.send(form(), organizer.id)).rejects.toBeInstanceOf(UnknownOutcomeError)
  reconnect()
  const second = await sender.send(form({ title: 'Dearer figures' }), organizer.id)

  const stored = await orders()
  expect(stored.map((order) => order.id)).toEqual([id, second])
  expect(stored[1]).toMatchObject({
    title: 'Summer figures',
    group_order_items: [{ unit_price: 12, max_qty: 5 }],
  })
  expect(stored[1]!.group_order_images).toHaveLength(2)
})

test('a refused order leaves no photos behind', async () => {
  const before = await organizer.client.storage.from('group-order-images').list(organizer.id)
  const past = new Date(Date.now() - 1000).toISOString()
  await expect(
    formSender(GROUP_ORDER).send(form({ closeAtISO: past }), organizer.id),
  ).rejects.toMatchObject({ code: 'P0001' })
  const after = await organizer.client.storage.from('group-order-images').list(organizer.id)
  expect(after.data).toHaveLength(before.data!.length)
})
