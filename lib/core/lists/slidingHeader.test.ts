import { isHeaderShown } from '@/lib/core/lists/slidingHeader'

const TOP_H = 130

test.each([
  ['slides out on scrolling down', 400, 7, true, false],
  ['slides in on scrolling up', 400, -7, false, true],
  ['stays hidden on slow scrolling', 400, -6, false, false],
  ['stays visible on slow scrolling', 400, 6, true, true],
  ['is always visible at the top of the list', TOP_H, 50, false, true],
])('the header %s', (_, y, dy, before, after) => {
  expect(isHeaderShown(y, dy, TOP_H, before)).toBe(after)
})
