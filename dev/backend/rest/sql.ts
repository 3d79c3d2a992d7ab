/** The only way for a name to get into a statement. */
export const quoteName = (name: string): string =>
  `"${name.replaceAll('"', '""').replaceAll('\0', '')}"`

/** The values of a statement; they travel beside its text. */
export class Parameters {
  readonly values: unknown[] = []
  private readonly numbers = new Map<string, number>()

  /** A value whose type Postgres concludes from where it stands. */
  add(value: unknown): string {
    return `$${this.values.push(value)}`
  }

  /** A value of a given type. The same value gets the same number, so that expressions match. */
  typed(value: string, type: 'text' | 'integer' | 'regconfig' | 'json' | 'jsonb'): string {
    const key = `${type}:${value}`
    const number = this.numbers.get(key) ?? this.values.push(value)
    this.numbers.set(key, number)
    return `$${number}::${type}`
  }
}

const ARRAY_SIGNS = /["\\]/g

/** An array as Postgres reads it from a text. */
export const arrayLiteral = (values: string[]): string =>
  `{${values.map((value) => `"${value.replace(ARRAY_SIGNS, '\\$&')}"`).join(',')}}`

// Type names of several words are part of the grammar and cannot be quoted.
const GRAMMAR_TYPES = new Set([
  'bigint',
  'bit varying',
  'boolean',
  'char',
  'character',
  'character varying',
  'dec',
  'decimal',
  'double precision',
  'float',
  'int',
  'integer',
  'numeric',
  'real',
  'smallint',
  'time with time zone',
  'time without time zone',
  'timestamp with time zone',
  'timestamp without time zone',
])

/** The type of a cast that a client asks for. */
export function typeName(cast: string): string {
  const [, name = cast, suffix = ''] = /^(.*?)(\[\])?$/.exec(cast) ?? []
  const known = name.toLowerCase().replace(/\s+/g, ' ').trim()
  return (GRAMMAR_TYPES.has(known) ? known : quoteName(known)) + suffix
}
