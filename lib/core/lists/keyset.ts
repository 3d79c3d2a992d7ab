/** The place of the last row read, by the column that orders the list and the one that breaks ties. */
export type Cursor = readonly [value: string | number, tie: string | number]

const quoted = (value: string | number) =>
  typeof value === 'number' ? value : `"${value.replace(/["\\]/g, '\\$&')}"`

/**
 * The filter for the rows that follow a place, those of the same value included:
 * `query.or(rowsAfter(cursor, 'created_at', 'id', 'lt'))` for a list with the newest first.
 */
export function rowsAfter(
  [value, tie]: Cursor,
  column: string,
  tieColumn: string,
  direction: 'lt' | 'gt',
): string {
  const [place, last] = [quoted(value), quoted(tie)]
  return `${column}.${direction}.${place},and(${column}.eq.${place},${tieColumn}.${direction}.${last})`
}

/**
 * Where the next page begins; null after a short page, which is the last. It takes the rows as they
 * came: times unchanged, since a `Date` would drop their microseconds, and none left out yet.
 */
export function nextCursor<Key extends string, Tie extends string>(
  rows: readonly (Record<Key, string | number> & Record<Tie, string | number>)[],
  size: number,
  column: Key,
  tieColumn: Tie,
): Cursor | null {
  const last = rows.at(-1)
  return last && rows.length >= size ? [last[column], last[tieColumn]] : null
}
