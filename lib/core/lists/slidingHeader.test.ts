import { isHeaderShown } from '@/lib/core/lists/slidingHeader'

const TOP_H = 130

test.each([
  ['goes on a scroll down', 400, 7, true, false],
  ['comes back on a scroll up', 400, -7, false, true],
  ['stays gone on a slow scroll', 400, -6, false, false],
  ['stays on a slow scroll', 400, 6, true, true],
  ['always shows over the top of the list', TOP_H, 50, false, true],
])('the header %s', (_, y, dy, before, after) => {
  expect(isHeaderShown(y, dy, TOP_H, before)).toBe(after)
})
