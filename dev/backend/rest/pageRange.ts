/*
 * Computes which rows to read, and afterwards describes what was read. `pageRange` runs before the
 * query, while `contentRange` and `pageStatus` need the offset it returned and the row counts of
 * the result.
 */
import { restError } from './errors'

export interface PageRange {
  offset: number
  limit?: number
}

export const unsatisfiable = (details: string, headers?: Record<string, string>) =>
  restError(416, 'PGRST103', 'Requested range not satisfiable', { details }, headers)

/** The part of the rows that both the query string and the header `Range` ask for. */
export function pageRange(
  { offset = 0, limit }: Partial<PageRange>,
  header: string | null,
  maxRows?: number,
): PageRange {
  // A header in another form is ignored, as if it were missing. In `5-` the end is open and `last`
  // is empty.
  const [, first, last] = /^(?:items=)?(\d+)-(\d*)$/.exec(header?.trim() ?? '') ?? []
  const start = Math.max(offset, Number(first ?? 0))
  // These ends are exclusive, with Infinity for no end.
  const ends = [limit === undefined ? Infinity : offset + limit]
  if (last) {
    if (Number(last) < Number(first)) {
      throw unsatisfiable(
        'The lower boundary must be lower than or equal to the upper boundary in the Range header.',
      )
    }
    // The end in the header is inclusive, so `0-9` ends before row 10.
    ends.push(Number(last) + 1)
  }
  // With offset 5, limit 10, header `0-9` and `maxRows` 3, the ends are 15 and 10, which leaves 5
  // rows and then 3. Ranges that do not overlap give 0 rows, not an error.
  const rows = Math.min(Math.max(0, Math.min(...ends) - start), maxRows ?? Infinity)
  return { offset: start, limit: rows === Infinity ? undefined : rows }
}

/** `0-9/57`: which rows a response holds, and how many there are in total. */
export function contentRange(offset: number, rows: number, total?: number): string {
  const part = rows > 0 ? `${offset}-${offset + rows - 1}` : '*'
  return `${part}/${total ?? '*'}`
}

export function pageStatus(offset: number, rows: number, total?: number): number {
  if (total === undefined) return 200
  // An offset equal to the total is still valid and gives an empty page.
  if (offset > total) {
    throw unsatisfiable(`An offset of ${offset} was requested, but there are only ${total} rows.`, {
      'Content-Range': contentRange(offset, 0, total),
    })
  }
  return rows < total ? 206 : 200
}
