/** Quotes a name for SQL. To prevent injection, no name gets into a statement without it. */
export const quoteName = (name: string): string =>
  `"${name.replaceAll('"', '""').replaceAll('\0', '')}"`

/** Collects the values of a statement, which are sent separately from its text. */
export class Parameters {
  readonly values: unknown[] = []

  /** Adds a value whose type Postgres infers from the context. */
  add(value: unknown): string {
    return `$${this.values.push(value)}`
  }

  typed(value: string, type: 'text' | 'integer' | 'json'): string {
    return `${this.add(value)}::${type}`
  }
}

const ARRAY_SIGNS = /["\\]/g

/** An array in the text form that Postgres reads. */
export const arrayLiteral = (values: string[]): string =>
  `{${values.map((value) => `"${value.replace(ARRAY_SIGNS, '\\$&')}"`).join(',')}}`
