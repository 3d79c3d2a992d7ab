/** Quotes a value for a filter text, so that commas and brackets in it stay part of it. */
const quoted = (value: string) => `"${value.replace(/[\\"]/g, '\\$&')}"`

/** The filter for catalog items that match any of the terms, or lie in the category. */
export function catalogSearchOrFilter(
  terms: readonly string[],
  categoryAlias: string | null,
): string {
  const conditions = [...new Set(terms)]
    .filter(Boolean)
    .map((term) => `search_text.ilike.${quoted(`%${term}%`)}`)
  if (categoryAlias) conditions.push(`category.eq.${quoted(categoryAlias)}`)
  return conditions.join(',')
}
