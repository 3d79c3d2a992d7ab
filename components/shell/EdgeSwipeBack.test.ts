import { completesBackSwipe, isBackSwipe } from '@/components/shell/EdgeSwipeBack'

jest.mock('expo-router', () => ({}))

test.each([
  ['from the edge', { x0: 20, dx: 30, dy: 4 }, true],
  ['from beside the edge', { x0: 25, dx: 30, dy: 4 }, false],
  ['barely moved', { x0: 10, dx: 6, dy: 0 }, false],
  ['mostly down', { x0: 10, dx: 20, dy: 40 }, false],
  ['to the left', { x0: 10, dx: -30, dy: 0 }, false],
])('a drag %s', (_, drag, taken) => {
  expect(isBackSwipe({ ...drag, vx: 0 })).toBe(taken)
})

test.each([
  [81, 0, true],
  [60, 0.1, false],
  [30, 0.5, true],
])('released after %s points at speed %s', (dx, vx, back) => {
  expect(completesBackSwipe({ x0: 10, dx, dy: 0, vx })).toBe(back)
})
