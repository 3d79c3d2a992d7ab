/** Quotes a name for SQL. To prevent injection, no name gets into a statement without it. */
export const quoteName = (name: string): string =>
  `"${name.replaceAll('"', '""').replaceAll('\0', '')}"`

/** Collects the values of a statement, which are sent separately from its text. */
export class Parameters {
  readonly values: unknown[] = []
  private readonly numbers = new Map<string, number>()

  /** Adds a value whose type Postgres infers from the context. */
  add(value: unknown): string {
    return `$${this.values.push(value)}`
  }

  /** Adds a value of a given type. Equal values share a number, so that equal expressions match. */
  typed(value: string, type: 'text' | 'integer' | 'regconfig' | 'json' | 'jsonb'): string {
    const key = `${type}:${value}`
    const number = this.numbers.get(key) ?? this.values.push(value)
    this.numbers.set(key, number)
    return `$${number}::${type}`
  }
}

const ARRAY_SIGNS = /["\\]/g

/** An array in the text form that Postgres reads. */
export const arrayLiteral = (values: string[]): string =>
  `{${values.map((value) => `"${value.replace(ARRAY_SIGNS, '\\$&')}"`).join(',')}}`

// These type names are keywords of the SQL grammar and can't be quoted.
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
