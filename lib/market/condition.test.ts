import { i18n } from '@/lib/core/texts/i18n'
import {
  conditionText,
  effectiveSpec,
  legacyHintFor,
  needsOpenedStateForLegacy,
  normalizeDisclosures,
  specSummary,
  type ListingSpec,
} from '@/lib/market/condition'

beforeAll(() => i18n.changeLanguage('en'))

const spec: ListingSpec = {
  authenticity: 'official',
  openedState: 'opened_unused',
  boxState: 'minor_wear',
  disclosures: ['unchecked_sealed', 'loose_joints'],
  description: 'bought last year',
}

test.each([
  ['used', ['sticky', 'unchecked_sealed', 'loose_joints', 'sticky'], ['loose_joints', 'sticky']],
  [
    'sealed',
    ['unchecked_sealed', 'bonus_included', 'missing_parts'],
    ['missing_parts', 'bonus_included', 'unchecked_sealed'],
  ],
  [null, ['unchecked_sealed', 'from_mars'], []],
  ['sealed', null, []],
])('for an item that is %s, the disclosures %j are stored as %j', (opened, ticked, stored) =>
  expect(normalizeDisclosures(opened, ticked)).toEqual(stored),
)

test('an item uses either its own spec as a whole, or the shared one', () => {
  expect(effectiveSpec(spec, null)).toEqual({ ...spec, disclosures: ['loose_joints'] })
  const own = { ...spec, boxState: null, description: '' }
  expect(effectiveSpec(spec, own)).toMatchObject({ boxState: null, description: '' })
})

test('a summary counts only what will be stored', () =>
  expect(specSummary(spec)).toBe('Official · Opened, unused · Minor box wear · 1 disclosure'))

test.each([
  [{ opened_state: 'used', box_state: 'no_box', box_condition: '盒損' }, 'Used · No box', null],
  [{ box_condition: '已拆封', box_state: 'damaged' }, 'Opened · Damaged box', '已拆封'],
  [{ box_condition: '已拆封', opened_state: 'sealed' }, 'Sealed', null],
  [{ box_condition: '盒損', box_state: 'damaged' }, 'Damaged box', null],
  [{ box_condition: '盒損' }, 'Damaged box', '盒損'],
  [{}, null, null],
])('the condition %j is shown as "%s"; the seller is reminded of %s', (row, text, hint) => {
  expect(conditionText(row)).toBe(text)
  expect(legacyHintFor(row)).toBe(hint)
})

test.each([
  ['已拆封', null, 'intact', false],
  ['已拆封', null, null, false],
  ['已拆封', null, 'no_box', true],
  ['已拆封', 'used', 'no_box', false],
  ['盒損', null, 'damaged', false],
])('old value %s, now %s and box %s: needs an opened state? %s', (hint, opened, box, asked) =>
  expect(needsOpenedStateForLegacy(hint, opened, box)).toBe(asked),
)
