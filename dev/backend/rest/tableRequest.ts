/*
 * Answers reads and writes of one table, each with a single SQL statement that `answer` runs. A
 * read becomes a plan and then a page of rows, while the three writes share `write`, which wraps
 * the changing SQL as `source` and selects the response from it. The parts of a statement share
 * one `Parameters` object, since a placeholder's number is its value's position in that list. What
 * a write returns, and with which status, depends on the request's preferences.
 */
import { type Queries } from '../database'
import { restError } from './errors'
import { type ParsedQuery } from './queryString'
import { planRead } from './readPlan'
import { ReadSql } from './readSql'
import { assertSameKeys, parsePayload, type RestRequest } from './requests'
import { type Table } from './schemaCache'
import { Parameters, quoteName } from './sql'
import { answer, type Statement } from './statement'
import { deleteSql, insertSql, neededColumns, updateSql } from './writeSql'

/** A request to a table or view. */
export interface TableRequest extends RestRequest {
  table: Table
  query: ParsedQuery
}

/** GET and HEAD. */
export async function readTable(request: TableRequest, tx: Queries): Promise<Response> {
  const { schema, query, preferences, table } = request
  const node = planRead(schema, table, query)
  const parameters = new Parameters()
  const from = `"public".${quoteName(table.name)} as ${quoteName(node.alias)}`
  const page = new ReadSql(parameters).page(node, from, preferences.includes('count=exact'))
  return answer(request, tx, parameters, page)
}

/** POST: inserts or upserts rows. */
export async function insertRows(request: TableRequest, tx: Queries): Promise<Response> {
  const { query, preferences, table } = request
  const payload = parsePayload(request.body)
  // Without an explicit column list, the columns come from the payload, so objects with differing
  // keys are refused here. Otherwise a key that one object lacks would be written as null.
  if (!query.columns) assertSameKeys(payload)
  const updates = preferences.includes('resolution=merge-duplicates')
  // With neither preference `conflict` stays undefined, and a duplicate key fails with the
  // database's error.
  const isUpsert = updates || preferences.includes('resolution=ignore-duplicates')
  return write(request, tx, 201, (parameters) =>
    insertSql(parameters, table, {
      columns: query.columns ?? payload.columns,
      json: payload.json,
      conflict: isUpsert ? { columns: query.onConflict ?? table.primaryKey, updates } : undefined,
    }),
  )
}

/** PATCH. */
export async function updateRows(request: TableRequest, tx: Queries): Promise<Response> {
  const { query, table } = request
  const payload = parsePayload(request.body)
  const columns = query.columns ?? payload.columns
  // An update without columns would produce an empty `set` list, which is invalid SQL. The answer
  // is an empty result instead, and the table isn't touched. This comes before the check for
  // filters, so an empty change needs none.
  if (columns.length === 0) {
    return answer(request, tx, new Parameters(), { rows: 'select where false' }, form(request, 200))
  }
  return write(request, tx, 200, (parameters, conditions) =>
    updateSql(parameters, table, { columns, json: payload.json }, filtered('UPDATE', conditions())),
  )
}

/** DELETE. */
export async function deleteRows(request: TableRequest, tx: Queries): Promise<Response> {
  return write(request, tx, 200, (_, conditions) =>
    deleteSql(request.table, filtered('DELETE', conditions())),
  )
}

/** Hosted projects refuse to change whole tables. */
function filtered(command: string, conditions: string[]): string[] {
  // An empty list would leave out the `where` clause and change the whole table, so it ends the
  // request before any SQL runs.
  if (conditions.length > 0) return conditions
  throw restError(400, '21000', `${command} requires a WHERE clause`)
}

/** Runs a write, and reads what the response needs of the written rows. */
async function write(
  request: TableRequest,
  tx: Queries,
  status: number,
  statement: (parameters: Parameters, conditions: () => string[]) => string,
): Promise<Response> {
  const { schema, query, preferences, table } = request
  const node = planRead(schema, table, query)
  const parameters = new Parameters()
  const reading = new ReadSql(parameters)
  // The conditions are passed as a function because only updates and deletes ask for them; an
  // insert never calls it.
  const changing = statement(parameters, () => reading.conditions(node))
  const response = form(request, status)
  // Without a body, `returning 1` avoids reading any column, so the caller needs no right to read
  // them. The rows of `source` can still be counted: an update of two rows with an exact count
  // gives the range `0-1/2`.
  const change: Statement = {
    source: `${changing} returning ${response.hasBody ? neededColumns(node) : '1'}`,
    rows: response.hasBody ? reading.writtenRows(node) : 'select from source',
    total: preferences.includes('count=exact') ? 'select count(*) from source' : undefined,
  }
  return answer(request, tx, parameters, change, response)
}

/** The response to a write has a body only on request. */
function form({ preferences }: RestRequest, status: number) {
  const hasBody = preferences.includes('return=representation')
  // Without a body, 200 turns into 204, but the 201 of an insert stays.
  return { status: hasBody || status === 201 ? status : 204, hasBody }
}
