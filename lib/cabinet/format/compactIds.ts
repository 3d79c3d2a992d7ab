import { requireValue } from '@/lib/cabinet/format/checks'

/** An item's id: the letter of its kind and 31 hexadecimal digits. */
const LONG = /^[cpfw][0-9a-f]{31}$/
/** The short form in payloads: the first hex digit becomes a letter A to P, the others base64. */
const COMPACT = /^[cpfw][A-P][A-Za-z0-9_-]{20}$/

const DIGITS = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-_'

export const isCompactId = (id: unknown, kind: string): id is string =>
  typeof id === 'string' && id.startsWith(kind) && COMPACT.test(id)

/** Converts digits to another size in bits, such as from hex (4 bits) to base64 (6 bits). */
function regroup(values: readonly number[], bits: number, newBits: number): number[] {
  const result: number[] = []
  for (let i = 0, held = 0, buffer = 0; i < values.length; i++) {
    buffer = (buffer << bits) | (values[i] ?? 0)
    held += bits
    while (held >= newBits) {
      held -= newBits
      result.push((buffer >> held) & ((1 << newBits) - 1))
      buffer &= (1 << held) - 1
    }
  }
  return result
}

export function packId(id: unknown): string {
  requireValue(typeof id === 'string' && LONG.test(id))
  const digits = Array.from(id.slice(2), (digit) => parseInt(digit, 16))
  const values = [parseInt(id.charAt(1), 16), ...regroup(digits, 4, 6)]
  return id.charAt(0) + values.map((value) => DIGITS.charAt(value)).join('')
}

export function unpackId(id: unknown): string {
  requireValue(typeof id === 'string' && COMPACT.test(id))
  const [first = 0, ...rest] = Array.from(id.slice(1), (digit) => DIGITS.indexOf(digit))
  return id.charAt(0) + [first, ...regroup(rest, 6, 4)].map((value) => value.toString(16)).join('')
}
