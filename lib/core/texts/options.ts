/*
 * Turns stored values into display text in two ways. Stored words are returned unchanged while the
 * app is in Chinese, and otherwise lead to a text key through a table or a pattern. Codes are
 * looked up as text keys in every language. A word or code that isn't recognised comes back as it
 * is. The language is read at each call, so a render should go through `useLiveText`.
 */
import { i18n } from '@/lib/core/texts/i18n'

// What members choose from, in the order in which forms offer it. Choices are stored as Chinese
// words or as codes; the labels below give them in the app's language.

const COUNTY_KEYS = {
  基隆市: 'keelung',
  台北市: 'taipei',
  新北市: 'newTaipei',
  桃園市: 'taoyuan',
  新竹市: 'hsinchuCity',
  新竹縣: 'hsinchuCounty',
  苗栗縣: 'miaoli',
  台中市: 'taichung',
  彰化縣: 'changhua',
  南投縣: 'nantou',
  雲林縣: 'yunlin',
  嘉義市: 'chiayiCity',
  嘉義縣: 'chiayiCounty',
  台南市: 'tainan',
  高雄市: 'kaohsiung',
  屏東縣: 'pingtung',
  宜蘭縣: 'yilan',
  花蓮縣: 'hualien',
  台東縣: 'taitung',
  澎湖縣: 'penghu',
  金門縣: 'kinmen',
  連江縣: 'lienchiang',
} as const

/** Box conditions of a collection item; all but the first mean that the item was opened. */
const BOX_CONDITION_KEYS = {
  全新未拆: 'sealed',
  已拆封: 'opened',
  二手良好: 'usedGood',
  盒損: 'boxDamaged',
  無外盒: 'noBox',
} as const

/**
 * String keys like these keep the order in which they are written, so the order of a table is also
 * the order in the form.
 */
const namesOf = <Table extends object>(table: Table) =>
  Object.keys(table) as (keyof Table & string)[]

export const TW_COUNTIES = namesOf(COUNTY_KEYS)
export const BOX_CONDITIONS = namesOf(BOX_CONDITION_KEYS)

/**
 * A new entry in Chinese needs a matching case in `scaleLabel`, or other languages will show it
 * untranslated.
 */
export const SCALES = [
  '1/3',
  '1/4',
  '1/5',
  '1/6',
  '1/7',
  '1/8',
  '1/10',
  '1/12',
  '1/18',
  '1/24',
  '1/60',
  '1/100',
  '1/144',
  '3.75吋',
  '4吋',
  '6吋',
  '7吋',
  '8吋',
  '12吋',
  '無比例',
  '未知比例',
] as const

export const OPENED_STATES = ['sealed', 'opened_unused', 'used'] as const

export const BOX_STATES = ['intact', 'minor_wear', 'damaged', 'no_box'] as const

export const DEFECTS = [
  'missing_parts',
  'loose_joints',
  'broken_pegs',
  'repaint_repair',
  'modified',
  'yellowing',
  'sticky',
] as const

/**
 * Starts with every defect, so a new one becomes a disclosure too and needs a text under
 * `options:disclosure`.
 */
export const DISCLOSURES = [...DEFECTS, 'bonus_included', 'unchecked_sealed'] as const

export const AUTHENTICITY_OPTIONS = ['official', 'third_party', 'gk'] as const

export const PAYMENT_METHODS = [
  'bank_transfer',
  'seven_eleven_pay',
  'family_mart_pay',
  'meetup',
  'cod',
] as const

/**
 * Tests own keys only: with `in`, a stored value such as 'constructor' would count as a known
 * word.
 */
const isKeyOf = <Table extends object>(table: Table, key: PropertyKey): key is keyof Table =>
  Object.hasOwn(table, key)

const showsStoredWords = () => i18n.language === 'zh-Hant'

export function scaleLabel(scale: string): string {
  if (showsStoredWords()) return scale
  // Captures the number alone: '3.75吋' gives '3.75', while '1/6' doesn't match and falls through
  // to the end.
  const inches = /^([0-9]+(?:\.[0-9]+)?)吋$/.exec(scale)?.[1]
  if (inches) return i18n.t('options:scale.inch', { n: inches })
  if (scale === '無比例') return i18n.t('options:scale.nonScale')
  if (scale === '未知比例') return i18n.t('options:scale.unknown')
  return scale
}

export function countyLabel(name: string): string {
  if (showsStoredWords() || !isKeyOf(COUNTY_KEYS, name)) return name
  return i18n.t(`options:county.${COUNTY_KEYS[name]}`)
}

export function boxConditionLabel(word: string): string {
  if (showsStoredWords() || !isKeyOf(BOX_CONDITION_KEYS, word)) return word
  return i18n.t(`options:boxCondition.${BOX_CONDITION_KEYS[word]}`)
}

/**
 * These names become part of the text key, so each must equal a section of the `options` texts.
 */
export type TradeOptionList = 'openedState' | 'boxState' | 'disclosure' | 'authenticity'

export const tradeOptionLabel = (list: TradeOptionList, code: string) => codeLabel(list, code)
export const paymentMethodLabel = (code: string) => codeLabel('paymentMethod', code)

function codeLabel(list: TradeOptionList | 'paymentMethod', code: string): string {
  const key = `options:${list}.${code}`
  // Checks first because `t` returns the key for a missing text. An unknown 'barter' thus shows as
  // 'barter'. The cast is needed since a key built at run time can't be type-checked.
  return i18n.exists(key) ? i18n.t(key as 'options:boxState.intact') : code
}

export function antiSnipeLabel(minutes: number | null | undefined): string {
  // Null, undefined, zero and negative numbers all read as no extension.
  return minutes && minutes > 0
    ? i18n.t('options:antiSnipe.minutes', { n: minutes })
    : i18n.t('options:antiSnipe.none')
}
