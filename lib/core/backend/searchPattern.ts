/** Returns a LIKE pattern for texts that contain a term. Wildcards in the term are escaped. */
export const searchPattern = (term: string) => `%${term.replace(/[\\%_]/g, '\\$&')}%`

/**
 * Like searchPattern(), but for filters, in which PostgREST reads every `*` as `%`. Here each `*`
 * becomes `_`, which matches any single character.
 */
export const filterPattern = (term: string) => searchPattern(term).replaceAll('*', '_')

/** Returns a filter for `query.or(…)`: rows in which any of the columns contains the term. */
export const anyColumnContains = (columns: readonly string[], term: string) => {
  const value = filterPattern(term).replace(/["\\]/g, '\\$&')
  return columns.map((column) => `${column}.ilike."${value}"`).join()
}
