import { isRecord, own, type Fields } from '@/lib/cabinet/model/ownKeys'

/** Limit for a payload's JSON, both in characters and in UTF-8 bytes. */
export const MAX_PAYLOAD_BYTES = 131_072
/** Limit for one sync message between app and page, both in characters and in UTF-8 bytes. */
export const MAX_BRIDGE_BYTES = 262_144

type FormatFault = 'invalid_layout' | 'capacity_exceeded' | 'unsupported_layout'

export class CabinetFormatError extends Error {
  override readonly name = 'CabinetFormatError'

  constructor(readonly code: FormatFault) {
    super(code)
  }
}

/** The length of a text in UTF-8 bytes. A lone surrogate counts as three. */
export function utf8Bytes(text: string): number {
  let bytes = 0
  for (let i = 0; i < text.length; i++) {
    const point = text.codePointAt(i) ?? 0
    if (point > 0xffff) i++
    bytes += point < 0x80 ? 1 : point < 0x800 ? 2 : point > 0xffff ? 4 : 3
  }
  return bytes
}

export const fitsIn = (text: string, limit: number) =>
  text.length <= limit && utf8Bytes(text) <= limit

// The checks below are declared functions, since only those can narrow a value's type.

export function requireValue(
  condition: unknown,
  code: FormatFault = 'invalid_layout',
): asserts condition {
  if (!condition) throw new CabinetFormatError(code)
}

/** Requires a plain object with all `required` keys, and no others except the `optional` ones. */
export function record(
  value: unknown,
  required: readonly string[],
  optional: readonly string[] = [],
): asserts value is Fields {
  requireValue(isRecord(value) && [Object.prototype, null].includes(Object.getPrototypeOf(value)))
  const names = Object.keys(value)
  requireValue(required.every((name) => names.includes(name)))
  requireValue(names.every((name) => required.includes(name) || optional.includes(name)))
}

/** Requires an array without holes or extra properties. */
export function array(value: unknown, maximum = Infinity): asserts value is readonly unknown[] {
  requireValue(Array.isArray(value) && value.length <= maximum)
  requireValue(Object.keys(value).length === value.length)
}

/** Requires a number within bounds. With a `scale`, it must be a multiple of 1 / `scale`. */
export function number(
  value: unknown,
  minimum: number,
  maximum: number,
  scale = 0,
): asserts value is number {
  requireValue(typeof value === 'number' && Number.isFinite(value))
  requireValue(value >= minimum && value <= maximum)
  requireValue(scale === 0 || Math.round(value * scale) / scale === value)
}

export function enumKey<T extends string>(value: unknown, list: readonly T[]): asserts value is T {
  requireValue(list.includes(value as T))
}

/** Returns a table's entry for a key. Throws if the table has no such key. */
export function lookup<T extends object>(value: unknown, table: T): T[keyof T] {
  requireValue(own(table, value))
  return table[value]
}

/** Refuses JSON that JSON.parse() accepts, but that is nested too deeply or has duplicate keys. */
function checkStructure(json: string, maxDepth: number) {
  const open: (Set<unknown> | null)[] = []
  let text = ''
  for (let i = 0; i < json.length; i++) {
    const char = json[i]
    if (char === '"') {
      const start = i++
      while (json[i] !== '"') i += json[i] === '\\' ? 2 : 1
      text = json.slice(start, i + 1)
    } else if (char === '{' || char === '[') {
      requireValue(open.push(char === '{' ? new Set() : null) <= maxDepth)
    } else if (char === '}' || char === ']') {
      open.pop()
    } else if (char === ':') {
      const names = open[open.length - 1]
      const name: unknown = JSON.parse(text)
      requireValue(!names?.has(name))
      names?.add(name)
    }
  }
}

/** Parses untrusted JSON, with limits for its size and depth and without duplicate keys. */
export function parseStrictJson(text: unknown, limit = MAX_PAYLOAD_BYTES, maxDepth = 12): unknown {
  requireValue(typeof text === 'string')
  requireValue(fitsIn(text, limit), 'capacity_exceeded')
  let value: unknown
  try {
    value = JSON.parse(text)
  } catch {
    throw new CabinetFormatError('invalid_layout')
  }
  checkStructure(text, maxDepth)
  return value
}
