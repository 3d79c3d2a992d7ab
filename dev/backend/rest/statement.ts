import { type Queries } from '../database'
import { restError, unsupported } from './errors'
import { type RestRequest } from './requests'
import { quoteName, type Parameters } from './sql'

export interface Statement {
  /** A write or call that must run only once. The others read what it returns from `source`. */
  source?: string
  /** The select for the rows of the response. */
  rows: string
  /** A select that counts the rows of all pages. */
  total?: string
  /** How many rows come before this page. */
  offset?: number
  /** The column that holds the result, if that is single values and not rows. */
  value?: string
  /** Whether the body is the only row itself, and not a list with it. */
  isObject?: boolean
}

interface Result {
  body: string
  rows: number
  total: number | null
  response: string
}

/** Runs everything that a request needs as one statement, which also builds the response body. */
export async function answer(
  { method, isSingle }: RestRequest,
  tx: Queries,
  parameters: Parameters,
  statement: Statement,
  { status, hasBody = true }: { status?: number; hasBody?: boolean } = {},
): Promise<Response> {
  const { source, rows: select, total: count, offset = 0, value, isObject } = statement
  const list = `coalesce(json_agg("_row"${value ? `.${quoteName(value)}` : ''}), '[]')`
  const sql =
    `${source ? `with source as (${source}) ` : ''}` +
    `select coalesce((${list}${isSingle || isObject ? ' -> 0' : ''})::text, 'null') as body, ` +
    `count(*)::integer as rows, ${count ? `(${count})::integer` : 'null'} as total, ` +
    `concat(current_setting('response.status', true), current_setting('response.headers', true)) ` +
    `as response from (${select}) as "_row"`
  const result = await tx.query<Result>(sql, parameters.values)
  const { body, rows, total, response } = result.rows[0]!
  if (response) throw unsupported('functions that set the status or headers of the response')
  if (isSingle && rows !== 1) {
    throw restError(406, 'PGRST116', 'Cannot coerce the result to a single JSON object', {
      details: `The result contains ${rows} rows`,
    })
  }
  const range = `${rows > 0 ? `${offset}-${offset + rows - 1}` : '*'}/${total ?? '*'}`
  if (total !== null && offset > total) {
    const details = `An offset of ${offset} was requested, but there are only ${total} rows.`
    const headers = { 'Content-Range': range }
    throw restError(416, 'PGRST103', 'Requested range not satisfiable', { details }, headers)
  }
  if (!hasBody) return new Response(null, { status, headers: { 'Content-Range': range } })
  return new Response(method === 'HEAD' ? null : body, {
    status: status ?? (total !== null && rows < total ? 206 : 200),
    headers: { 'Content-Range': range, 'Content-Type': 'application/json; charset=utf-8' },
  })
}
