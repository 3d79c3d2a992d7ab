/*
 * Checks typed amounts: rounding comes before the zero check, so '0.5' gives 1 but '0.4' null.
 */
import { parsePositiveInteger } from '@/lib/core/texts/money'

test.each([
  ['1500', 1500],
  [' 12.5 ', 13],
  ['0.5', 1],
  ['0.4', null],
  ['0', null],
  ['-5', null],
  ['', null],
  ['  ', null],
  ['12a', null],
  ['1e999', null],
])('%j reads as %j', (text, amount) => expect(parsePositiveInteger(text)).toBe(amount))
