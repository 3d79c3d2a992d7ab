import {
  changedFields,
  collectionBrand,
  collectionComposeName,
  collectionFormPatch,
  collectionName,
  formOfItem,
  formOfNewItem,
} from '@/lib/collection/itemForm'
import type { CollectionItemRecord } from '@/lib/collection/items'

const MODEL = {
  id: 'model',
  name: ' Robot ',
  brand: 'Acme',
  series: null,
  official_image_url: null,
  status: 'approved',
}
const ITEM: CollectionItemRecord = {
  id: 'item',
  user_id: 'me',
  catalog_item_id: 'model',
  status: 'owned',
  photos: [],
  purchase_price: 100,
  purchase_channel: null,
  note: 'as new',
  box_condition: '盒損',
  notify_on_listing: false,
  is_public: false,
  created_at: '2026-01-01T00:00:00Z',
  catalog_items: MODEL,
}

test.each([
  [{ custom_name: ' Mine ' }, 'Mine'],
  [{ custom_name: 'Mine', name_unavailable: true }, 'Robot'],
  [{ custom_name: '未命名收藏' }, 'Robot'],
  [{ custom_name: '未命名收藏', name_unavailable: false }, '未命名收藏'],
  [{ catalog_items: null }, ''],
])('an item with %j is called %j', (fields, name) => {
  const item = { ...ITEM, ...fields }
  expect(collectionComposeName(item)).toBe(name)
  expect(collectionName(item)).toBe(name || '未命名收藏')
})

test('an item shows its custom brand, else that of its product', () => {
  expect(collectionBrand({ ...ITEM, custom_brand: ' ' })).toBe('Acme')
  expect(collectionBrand({ ...ITEM, custom_brand: ' Own ' })).toBe('Own')
})

const ownForm = { ...formOfNewItem(null, 'Chair', 'owned'), channel: ' ', note: ' old ' }

test.each([
  ['', null],
  ['0', 0],
  [' 12 ', 12],
  ['007', 7],
  ['2147483647', 2_147_483_647],
])('the typed price %j is stored as %j', (price, purchase_price) => {
  expect(collectionFormPatch({ ...ownForm, price }, [])).toEqual({
    custom_name: 'Chair',
    custom_brand: null,
    status: 'owned',
    photos: [],
    purchase_price,
    purchase_channel: null,
    note: 'old',
    box_condition: null,
  })
})

test.each([
  [{ price: '1.5' }, '購入價請填有效的數字'],
  [{ price: '-3' }, '購入價請填有效的數字'],
  [{ price: '2147483648' }, '購入價請填有效的數字'],
  [{ name: ' ' }, '請填寫 1–200 字的模型名稱'],
  [{ name: 'x'.repeat(201), allowUnnamed: true }, '請填寫 1–200 字的模型名稱'],
  [{ brand: 'x'.repeat(101) }, '品牌請限制在 100 字內'],
])('a form with %j is refused', (fields, text) => {
  expect(() => collectionFormPatch({ ...ownForm, ...fields }, [])).toThrow(text)
})

test('a new item uses the name of its product until it gets one of its own', () => {
  const form = formOfNewItem(MODEL, '', 'owned')
  expect(collectionFormPatch(form, [])).toMatchObject({ custom_name: null, custom_brand: null })
  expect(collectionFormPatch({ ...form, name: '' }, [])).toMatchObject({ custom_name: null })
})

test('only what was changed is sent', () => {
  const changes = (fields: object, photos = ITEM.photos) =>
    changedFields(ITEM, collectionFormPatch({ ...formOfItem(ITEM), ...fields }, photos))
  expect(changes({})).toEqual({})
  expect(changes({ price: '', condition: null })).toEqual({
    purchase_price: null,
    box_condition: null,
  })
  expect(changes({ name: 'Mine', nameIsCustom: true }, [])).toEqual({
    custom_name: 'Mine',
    photos: [],
  })
})
