/** The pattern of texts that hold a term, each character as it was typed. */
export const searchPattern = (term: string) => `%${term.replace(/[\\%_]/g, '\\$&')}%`

/** The same for filters, which read every "*" as "%": there, any one character has to do. */
export const filterPattern = (term: string) => searchPattern(term).replaceAll('*', '_')
