import { type Queries } from '../database'
import { restError, unsupported } from './errors'
import { type RestRequest } from './requests'
import { type Parameters } from './sql'

export interface Statement {
  /** A write that must run only once. `rows` reads what it returns from `source`. */
  source?: string
  /** The select for the rows of the response. */
  rows: string
  /** A select that counts the rows of all pages. */
  total?: string
  /** Whether the rows are single values, in the column `value`. */
  hasValues?: boolean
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
  { status = 200, hasBody = true }: { status?: number; hasBody?: boolean } = {},
): Promise<Response> {
  const { source, rows: select, total: count, hasValues, isObject } = statement
  const list = `coalesce(json_agg("_row"${hasValues ? '."value"' : ''}), '[]')`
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
  const range = `${rows > 0 ? `0-${rows - 1}` : '*'}/${total ?? '*'}`
  if (!hasBody) return new Response(null, { status, headers: { 'Content-Range': range } })
  return new Response(method === 'HEAD' ? null : body, {
    status,
    headers: { 'Content-Range': range, 'Content-Type': 'application/json; charset=utf-8' },
  })
}
