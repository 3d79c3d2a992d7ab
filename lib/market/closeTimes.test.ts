import { chosenMoment, startChoice } from '@/lib/market/closeTimes'

const at = (hour: number, minute: number, day = 9) => new Date(2026, 2, day, hour, minute)
const now = at(10, 20)

test.each([
  ['a week from now', undefined, { day: 7, hour: 10, minute: 15 }],
  ['a week from now if the given time has passed', at(9, 0), { day: 7, hour: 10, minute: 15 }],
  [
    'the last selectable day for a later date',
    at(8, 30, 9 + 120),
    { day: 89, hour: 8, minute: 30 },
  ],
  ['the nearest quarter of the same hour', at(12, 53), { day: 0, hour: 12, minute: 45 }],
])('the initial choice is %s', (_what, initial, choice) =>
  expect(startChoice(initial, now.getTime())).toEqual(choice),
)

test('days are counted by the calendar, across months too', () =>
  expect(chosenMoment(now.getTime(), { day: 60, hour: 9, minute: 45 })).toEqual(
    new Date(2026, 4, 8, 9, 45),
  ))
