import { type Queries } from '../database'
import { restError } from './errors'
import { type Format } from './mediaType'
import { quoteName, type Parameters } from './sql'
import { updatedRows } from './writeSql'

export interface Statement {
  /** A write or a call that must run only once. The other selects read its rows from `source`. */
  source?: string
  /** The select for the rows of the response. */
  rows: string
  /** A select that counts the rows of all pages. */
  total?: string
  /** The column that holds the result of procedures that return single values. */
  value?: string
  /** Whether the body is the only row itself, and not an array with it. */
  isSingle?: boolean
}

export interface Result {
  body: string
  rows: number
  total?: number
  /** How many rows an upsert updated instead of inserting them. */
  updated: number
  /** Status and headers of the response, if a database function has set them. */
  status?: string
  headers?: string
}

const ROW = '"_row"'

/** Runs everything that a request needs as one statement, which also builds the response body. */
export async function runStatement(
  tx: Queries,
  parameters: Parameters,
  statement: Statement,
  format: Format,
): Promise<Result> {
  const { source, rows, total } = statement
  const ctes = [
    source && `source as (${source})`,
    format.kind === 'csv' && `page as (${rows})`,
  ].filter(Boolean)
  const sql =
    `${ctes.length > 0 ? `with ${ctes.join(', ')} ` : ''}` +
    `select ${bodySql(statement, format)} as body, count(*)::integer as rows, ` +
    `${total ? `(${total})::integer` : 'null'} as total, ${updatedRows} as updated, ` +
    `nullif(current_setting('response.status', true), '') as status, ` +
    `nullif(current_setting('response.headers', true), '') as headers ` +
    `from ${format.kind === 'csv' ? 'page' : `(${rows})`} as ${ROW}`
  const result = await tx.query<Result & { total: number | null }>(sql, parameters.values)
  const row = result.rows[0]
  if (!row) throw new Error('The database returned no result')
  return { ...row, total: row.total ?? undefined }
}

function bodySql({ value, isSingle }: Statement, { kind, stripNulls, aggregate }: Format): string {
  const item = value === undefined ? ROW : `${ROW}.${quoteName(value)}`
  if (aggregate) {
    const row = aggregate.table === null ? item : `${item}::"public".${quoteName(aggregate.table)}`
    return `coalesce("public".${quoteName(aggregate.aggregate)}(${row})::text, '')`
  }
  if (kind === 'csv') {
    const keys = `select json_object_keys(row_to_json("_first")) as key from (select * from page limit 1) as "_first"`
    const line = `substring(${ROW}::text, 2, length(${ROW}::text) - 2)`
    return (
      `coalesce((select string_agg(key, ',') from (${keys}) as "_keys"), '') || E'\\n' || ` +
      `coalesce(string_agg(${line}, E'\\n'), '')`
    )
  }
  if (kind === 'text' || kind === 'bytes') return `coalesce(string_agg(${item}::text, ''), '')`
  const list = `coalesce(json_agg(${item}), '[]')`
  const body = isSingle || kind === 'object' ? `(${list} -> 0)` : list
  return `coalesce(${stripNulls ? `json_strip_nulls(${body})` : body}::text, 'null')`
}

export function assertSingle({ rows }: Result, format: Format): void {
  if (format.kind !== 'object' || rows === 1) return
  throw restError(406, 'PGRST116', 'Cannot coerce the result to a single JSON object', {
    details: `The result contains ${rows} rows`,
  })
}
