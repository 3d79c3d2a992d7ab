import { appealGate, type AppealStatus } from '@/lib/account/appeals'

const on = (day: number) => `2026-03-0${day}T08:00:00Z`

/** One appeal a day, newest first. Unless it is pending, it was decided 12 hours later. */
const appeals = (...statuses: AppealStatus[]) =>
  statuses
    .map((status, i) => ({
      status,
      created_at: on(i + 1),
      resolved_at: status === 'pending' ? null : on(i + 1).replace('T08', 'T20'),
    }))
    .reverse()

test.each([
  ['no appeals', [], null, 0, true, false],
  ['one rejected', ['rejected'], null, 1, true, true],
  ['two rejected', ['rejected', 'rejected'], null, 2, false, false],
  ['two rejected before the current sanction', ['rejected', 'rejected'], on(4), 0, true, false],
  ['one granted in between', ['rejected', 'approved', 'rejected'], null, 1, true, true],
  ['one closed', ['closed', 'rejected'], null, 1, true, true],
  ['one under review', ['rejected', 'pending'], null, 0, false, false],
] as const)('with %s', (_, statuses, roundStart, rejected, canAppeal, needsNewFacts) => {
  const gate = appealGate(appeals(...statuses), roundStart)
  expect(gate).toMatchObject({ rejectedThisRound: rejected, canAppeal, needsNewFacts })
  expect(!!gate.reason).toBe(!canAppeal)
})
