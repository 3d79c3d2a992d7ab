/*
 * Checks the labels in three languages: English must cover every listed choice, Chinese must leave
 * stored words alone, and unknown values must pass through.
 */
import { i18n } from '@/lib/core/texts/i18n'
import {
  antiSnipeLabel,
  AUTHENTICITY_OPTIONS,
  BOX_CONDITIONS,
  BOX_STATES,
  boxConditionLabel,
  countyLabel,
  DISCLOSURES,
  OPENED_STATES,
  PAYMENT_METHODS,
  paymentMethodLabel,
  scaleLabel,
  tradeOptionLabel,
  TW_COUNTIES,
} from '@/lib/core/texts/options'

afterEach(() => i18n.changeLanguage('zh-Hant'))

test('every stored word and code has an English label', async () => {
  await i18n.changeLanguage('en')
  // The pattern for inches allows no space, so '12 吋' comes back unchanged, as does a ratio such
  // as '1/6'.
  expect(['12吋', '3.75吋', '12 吋', '1/6', '無比例', '未知比例'].map(scaleLabel)).toEqual([
    '12-inch',
    '3.75-inch',
    '12 吋',
    '1/6',
    'Non-scale',
    'Unknown scale',
  ])
  // `DEFECTS` needs no line of its own, since `DISCLOSURES` contains it.
  const labels = [
    ...TW_COUNTIES.map(countyLabel),
    ...BOX_CONDITIONS.map(boxConditionLabel),
    ...OPENED_STATES.map((code) => tradeOptionLabel('openedState', code)),
    ...BOX_STATES.map((code) => tradeOptionLabel('boxState', code)),
    ...DISCLOSURES.map((code) => tradeOptionLabel('disclosure', code)),
    ...AUTHENTICITY_OPTIONS.map((code) => tradeOptionLabel('authenticity', code)),
    ...PAYMENT_METHODS.map((code) => paymentMethodLabel(code)),
  ]
  // Every label starts with a capital letter or a digit; a code or a Chinese word would not.
  expect(labels.filter((label) => !/^[A-Z0-9]/.test(label))).toEqual([])
  expect([antiSnipeLabel(0), antiSnipeLabel(5)]).toEqual(['No extension', 'Extend 5 min'])
})

test('Chinese shows stored words as they are and codes by their label', () => {
  expect(countyLabel('台北市')).toBe('台北市')
  expect(scaleLabel('12吋')).toBe('12吋')
  // Codes are looked up in Chinese too; without a text, the code itself would appear and contain
  // no Han character.
  expect(tradeOptionLabel('boxState', 'minor_wear')).toMatch(/\p{Script=Han}/u)
})

test('unknown values are shown as they are', async () => {
  await i18n.changeLanguage('ja')
  expect(countyLabel('臺北市')).toBe('臺北市')
  // Every object inherits `constructor`, so this fails if the table lookup accepts inherited keys.
  expect(countyLabel('constructor')).toBe('constructor')
  expect(paymentMethodLabel('barter')).toBe('barter')
})
