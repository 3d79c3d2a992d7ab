import { contestFontFamily, fallbackTone, monogram } from '@/lib/contests/look'
import { heroTitleSize } from '@/lib/contests/titleSize'

test.each([
  ['empty', 'olive'],
  ['', 'sand'],
  ['abc', 'olive'],
  // Its hash is above 2^31: as a signed number, it would give another tone.
  ['3f2504e0-4f89-11d3-9a0c-0305e82c3301', 'rust'],
])('the contest "%s" has the tone %s on every phone', (id, tone) => {
  expect(fallbackTone(id)).toBe(tone)
})

test.each([
  ['八個字的活動標題', 200, 25, 35],
  ['十一個字的活動標題喔喔喔', 210, 26, 36],
  ['字'.repeat(29), 150, 20, 28],
  ['Summer Night Festival', 150, 26, 36],
  ['Extraordinarily', 60, 20, 28],
  ['Spring Championship', 168, 22, 30],
  ['Unmeasured', undefined, 26, 36],
])('the size of the title "%s" in %s points', (title, width, fontSize, lineHeight) => {
  expect(heroTitleSize(title, width)).toEqual({ fontSize, lineHeight })
})

test.each([
  ['  2025 spring', '2', 'serif'],
  ['été', 'É', 'serif'],
  ['…!', '', 'serif'],
  ['かき氷', 'か', undefined],
])('the name "%s" has the monogram "%s"', (name, letter, font) => {
  expect(monogram(name)).toBe(letter)
  expect(contestFontFamily(name)).toBe(font)
})
