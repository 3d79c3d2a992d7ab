/*
 * Goes through the order of the checks as a table: an unknown dismissal outranks finished
 * progress, a known one outranks missing progress, and loaded progress outranks a failed read.
 */
import { checklistVisibility } from '@/lib/feed/gettingStarted'

test.each([
  [null, { following: 9, posts: 9 }, false, 'pending'],
  [true, undefined, false, 'hidden'],
  [false, undefined, false, 'pending'],
  [false, undefined, true, 'hidden'],
  [false, { following: 3, posts: 0 }, false, 'visible'],
  [false, { following: 2, posts: 1 }, true, 'visible'],
  [false, { following: 3, posts: 1 }, false, 'hidden'],
] as const)('dismissed %s, progress %j, failed %s: %s', (dismissed, progress, failed, expected) => {
  expect(checklistVisibility(dismissed, progress, failed)).toBe(expected)
})
