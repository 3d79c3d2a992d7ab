import {
  birthYearState,
  clampDisplayName,
  onboardingServerError,
  taipeiYear,
} from '@/lib/shell/onboarding'

test.each([
  ['', 'empty'],
  ['201', 'empty'],
  ['1899', 'invalid'],
  ['1900', 'ok'],
  ['2013', 'ok'],
  ['2014', 'underage'],
  ['2027', 'invalid'],
])('a birth year of "%s" is %s in 2026', (text, state) => {
  expect(birthYearState(text, 2026)).toBe(state)
})

test('the year changes at midnight in Taipei', () => {
  expect(taipeiYear(Date.UTC(2026, 11, 31, 15, 59))).toBe(2026)
  expect(taipeiYear(Date.UTC(2026, 11, 31, 16))).toBe(2027)
})

const a = (count: number) => 'a'.repeat(count)

test.each([
  [a(30), a(30)],
  [a(31), a(30)],
  ['🎎'.repeat(31), '🎎'.repeat(30)],
  // When a joined emoji is cut, no joiner is left at the end.
  [`${a(28)}👩\u200d👧`, `${a(28)}👩`],
])('a display name is cut between characters: %s', (name, kept) => {
  expect(clampDisplayName(name)).toBe(kept)
})

test.each([
  ['22023', 'BIRTH_YEAR_UNDERAGE', 'underage'],
  ['22023', 'BIRTH_YEAR_UNDERAGE, ONBOARDING_INVALID_CITY', 'cityInvalid'],
  ['22023', 'something else', null],
  ['P0001', 'BIRTH_YEAR_UNDERAGE', null],
])('the refusal %s "%s"', (code, message, key) => {
  expect(onboardingServerError({ code, message })).toBe(key)
})
