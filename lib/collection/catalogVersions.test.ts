import {
  inferVariantLabel,
  orderVersions,
  resolveVariantLabel,
  variantGroupSizes,
  versionLabel,
} from '@/lib/collection/catalogVersions'

test.each([
  ['Figure Alpha (Red Ver.)', 'Figure Alpha', 'Red Ver.'],
  ['Hero Figure Deluxe Edition', 'Hero Figure Standard Edition', 'Deluxe'],
  ['Robot X (Clear)', 'Robot X (Standard)', 'Clear'],
  ['Robot X Clear Standard', 'Robot X Standard', 'Clear Standard'],
  ['型號A【限定版】', '型號A', '限定版'],
  ['Alpha Red', 'Beta Blue', 'Alpha Red'],
  ['Figure Alpha', ' Figure Alpha ', null],
  ['Figure Alpha', null, null],
  ['  ', 'Figure Alpha', null],
  ['Figure Alpha ()', 'Figure Alpha', null],
  [`Alpha ${'x'.repeat(40)}`, 'Alpha', 'x'.repeat(40)],
  [`Alpha ${'x'.repeat(41)}`, 'Alpha', null],
])('%j as a version of %j gets the label %j', (name, baseName, label) => {
  expect(inferVariantLabel(name, baseName)).toBe(label)
})

test('a version shows its stored label, else the inferred one, else its name', () => {
  expect(resolveVariantLabel({ name: 'A (Red)', variant_label: ' Blue ' }, 'A')).toBe('Blue')
  expect(resolveVariantLabel({ name: 'A (Red)', variant_label: ' ' }, 'A')).toBe('Red')
  expect(resolveVariantLabel({ name: ' A ' }, null)).toBe(' A ')
})

test('a group counts its approved versions', () => {
  const rows = [
    { id: 'base' },
    { id: 'red', base_item_id: 'base', status: 'approved' },
    { id: 'blue', base_item_id: 'base', status: null },
    { id: 'refused', base_item_id: 'base', status: 'rejected' },
    { id: 'orphan', base_item_id: 'elsewhere' },
    // A version can't be the base of a group.
    { id: 'nested', base_item_id: 'red' },
  ]
  expect(Object.fromEntries(variantGroupSizes([...rows, { id: 'unread' }], rows))).toEqual({
    base: 3,
    red: 3,
    blue: 3,
    refused: 1,
    orphan: 1,
    nested: 1,
    unread: 1,
  })
})

const version = (id: string, name: string, is_base = false) => ({
  id,
  name,
  variant_label: null,
  is_base,
})

test('versions are sorted by name after their base, and hidden if there is no choice', () => {
  const base = version('base', 'Robot', true)
  const group = [version('c', 'Robot b'), version('b', 'Robot Z'), version('a', 'Robot b'), base]
  const order = (versions: typeof group, current = 'base') =>
    orderVersions(versions, current)?.map(({ id }) => id)
  expect(order(group)).toEqual(['base', 'b', 'a', 'c'])
  expect(order([base])).toBeUndefined()
  expect(order(group, 'elsewhere')).toBeUndefined()
  expect(order(group.slice(0, 3), 'a')).toBeUndefined()
  expect(group.map((one) => versionLabel(one, group))).toEqual(['b', 'Z', 'b', 'Robot'])
})
