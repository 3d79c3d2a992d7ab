import { createHash } from 'node:crypto'

import type { Queries } from '../../dev/backend/database'

type Row = Record<string, unknown>

/** Inserts rows that all have the columns of the first one. */
export async function insertRows(tx: Queries, table: string, rows: Row[]): Promise<void> {
  if (!rows[0]) return
  const columns = Object.keys(rows[0]).join(', ')
  await tx.query(
    `insert into ${table} (${columns})
     select ${columns} from jsonb_populate_recordset(null::${table}, $1::text::jsonb)`,
    [JSON.stringify(rows)],
  )
}

/** The same id for the same name in every seeding, so that links survive a reset. */
export function idOf(kind: string, name: string | number): string {
  const hex = createHash('md5').update(`${kind}:${name}`).digest('hex')
  return `${hex.slice(0, 8)}-${hex.slice(8, 12)}-4${hex.slice(13, 16)}-a${hex.slice(17, 20)}-${hex.slice(20)}`
}

const START = Date.now()
const HOUR = 3_600_000

/** A moment so many hours before the seeding, or after it when negative. */
export const hoursAgo = (hours: number): string => new Date(START - hours * HOUR).toISOString()
export const daysAgo = (days: number): string => hoursAgo(days * 24)
