/**
 * A search term as typed and, if that differs, in the usual widths: Japanese keyboards also type
 * full-width letters, digits and spaces, and half-width kana.
 */
export const spellings = (term: string) => [...new Set([term, term.normalize('NFKC')])]

/** Returns a LIKE pattern for texts that contain a term. Wildcards in the term are escaped. */
export const searchPattern = (term: string) => `%${term.replace(/[\\%_]/g, '\\$&')}%`

/**
 * Like searchPattern(), but for filters, in which PostgREST reads every `*` as `%`. Here each `*`
 * becomes `_`, which matches any single character.
 */
const filterPattern = (term: string) => searchPattern(term).replaceAll('*', '_')

/** Returns a filter for `query.or(…)`: rows in which any of the columns contains the term. */
export const anyColumnContains = (columns: readonly string[], term: string) => {
  const values = spellings(term).map((text) => filterPattern(text).replace(/["\\]/g, '\\$&'))
  return columns.flatMap((column) => values.map((value) => `${column}.ilike."${value}"`)).join()
}
