import { stamp } from '@/lib/core/clock'

/** When a message was written, with no more of the date than today asks for. */
export function messageTime(at: string, now: number): string {
  const isSameDay = stamp(at, 'YYYY.MM.DD') === stamp(now, 'YYYY.MM.DD')
  if (isSameDay) return stamp(at, 'HH:mm')
  const isSameYear = new Date(at).getFullYear() === new Date(now).getFullYear()
  return stamp(at, isSameYear ? 'M/D HH:mm' : 'YYYY/M/D HH:mm')
}
