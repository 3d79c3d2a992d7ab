/** The pattern of texts that hold a term, each character as it was typed. */
export const searchPattern = (term: string) => `%${term.replace(/[\\%_]/g, '\\$&')}%`

/** The same for filters, which read every "*" as "%": there, any one character has to do. */
export const filterPattern = (term: string) => searchPattern(term).replaceAll('*', '_')

/** For `query.or(…)`: rows of which any of the columns holds the term, whatever characters it has. */
export const anyHolds = (columns: readonly string[], term: string) => {
  const value = filterPattern(term).replace(/["\\]/g, '\\$&')
  return columns.map((column) => `${column}.ilike."${value}"`).join()
}
