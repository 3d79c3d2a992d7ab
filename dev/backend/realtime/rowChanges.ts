import type { Claims } from '../database'
import type { Backend } from '../server'

import type { Column, PublishedTable } from './publishedTables'
import type { RowFilter } from './rowFilter'

/** What the trigger of `capture.sql` announces about a changed row. */
export interface RowChange {
  schema: string
  table: string
  type: 'INSERT' | 'UPDATE' | 'DELETE'
  key: Record<string, unknown> | null
  old_key: Record<string, unknown> | null
}

type Row = Record<string, unknown>

const identifierOf = (column: Column) => column.identifier

/**
 * Returns what the caller may read of a changed row, or null if RLS policies, grants or the filter
 * exclude the row. Of a deleted row, only the key is left, which no policy can check.
 */
export async function visibleRow(
  { db }: Backend,
  caller: Claims,
  table: PublishedTable,
  change: RowChange,
  filter: RowFilter | null,
): Promise<Row | null> {
  const readable = table.columns.filter((column) => column.readers.includes(caller.role))
  if (!readable.length) return null

  const key = JSON.stringify(change.key ?? change.old_key)
  const keyRow = `jsonb_populate_record(null::${table.relation}, $1::text::jsonb)`
  const keyColumns = table.columns
    .filter((column) => column.isKey)
    .map(identifierOf)
    .join(', ')
  const source =
    change.type === 'DELETE'
      ? `${keyRow} where true`
      : `${table.relation} where (${keyColumns}) = (select ${keyColumns} from ${keyRow})`
  const { rows } = await db.asCaller(caller, (tx) =>
    tx.query<{ row: Row }>(
      `select to_jsonb(r) as row from (
         select ${readable.map(identifierOf).join(', ')} from ${source}
         ${filter ? `and ${filter.sql}` : ''}
       ) r`,
      filter ? [key, filter.value] : [key],
    ),
  )
  return rows[0]?.row ?? null
}

/** The change in the form that the client's `postgres_changes` listeners expect. */
export function changePayload(
  caller: Claims,
  table: PublishedTable,
  change: RowChange,
  row: Row,
  binding: number,
) {
  return {
    ids: [binding],
    data: {
      schema: change.schema,
      table: change.table,
      type: change.type,
      commit_timestamp: new Date().toISOString(),
      columns: table.columns
        .filter((column) => column.readers.includes(caller.role))
        .map(({ name, type }) => ({ name, type })),
      ...(change.type !== 'DELETE' && { record: row }),
      ...(change.type !== 'INSERT' && { old_record: change.old_key }),
      errors: null,
    },
  }
}
