import { stamp } from '@/lib/core/clock'

export const CLOSE_DAYS = 90
export const CLOSE_MINUTES = [0, 15, 30, 45] as const

const WEEK_MS = 7 * 86_400_000
const WEEKDAYS = ['sun', 'mon', 'tue', 'wed', 'thu', 'fri', 'sat'] as const

export interface CloseChoice {
  /** Calendar days after the first selectable day. */
  day: number
  hour: number
  minute: number
}

/** Numbers calendar days. Uses UTC, since a local day with a clock change doesn't have 24 hours. */
const dayNumber = (date: Date) =>
  Math.round(Date.UTC(date.getFullYear(), date.getMonth(), date.getDate()) / 86_400_000)

/** The initial choice: the given time if it lies in the future, else a week from now. */
export function startChoice(initial: Date | null | undefined, now: number): CloseChoice {
  const base = initial && initial.getTime() > now ? initial : new Date(now + WEEK_MS)
  const days = dayNumber(base) - dayNumber(new Date(now))
  // The nearest quarter of the same hour.
  const quarter = Math.min(3, Math.round(base.getMinutes() / 15))
  return {
    day: Math.min(Math.max(days, 0), CLOSE_DAYS - 1),
    hour: base.getHours(),
    minute: quarter * 15,
  }
}

/** The date and time of a choice. Its day 0 is the day of `from`. */
export function chosenMoment(from: number, { day, hour, minute }: CloseChoice): Date {
  const first = new Date(from)
  return new Date(first.getFullYear(), first.getMonth(), first.getDate() + day, hour, minute)
}

export const weekdayOf = (date: Date) => WEEKDAYS[date.getDay()]!

export const monthDay = (date: Date) => stamp(date.getTime(), 'M/D')
