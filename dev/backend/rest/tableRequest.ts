import { type Queries } from '../database'
import { restError } from './errors'
import { JSON_LIST } from './mediaType'
import { contentRange, pageRange, pageStatus } from './pageRange'
import { assertSameKeys, parsePayload, type Payload } from './payload'
import { planRead } from './readPlan'
import { ReadSql } from './readSql'
import { assertMaxAffected, respond, type RestRequest } from './response'
import { countRows } from './rowCount'
import { type Table } from './schemaCache'
import { type SelectItem } from './selectParser'
import { Parameters, quoteName } from './sql'
import { assertSingle, runStatement, type Result, type Statement } from './statement'
import { deleteSql, insertSql, neededColumns, updateSql, type Conflict } from './writeSql'

/** GET and HEAD on a table or view. */
export async function readTable(
  request: RestRequest,
  tx: Queries,
  table: Table,
): Promise<Response> {
  const { schema, query, preferences, format, headers, maxRows } = request
  const node = planRead(schema, { name: table.name, table }, query.select, query.scopes)
  const range = pageRange(node.scope, headers.get('range'), maxRows)
  node.scope = { ...node.scope, ...range }
  const parameters = new Parameters()
  const source = { from: `"public".${quoteName(table.name)} as ${quoteName(node.alias)}` }
  const { rows, total } = new ReadSql(parameters).page(node, source)
  const counted = preferences.count === 'exact' ? total : undefined
  const result = await runStatement(tx, parameters, { rows, total: counted }, format)
  assertSingle(result, format)
  result.total ??= await countRows(request, tx, node, source)
  return respond(request, result, {
    status: pageStatus(range.offset, result.rows, result.total),
    range: contentRange(range.offset, result.rows, result.total),
    applied: ['count'],
  })
}

/** POST on a table or view: inserts or upserts rows. */
export async function insertRows(
  request: RestRequest,
  tx: Queries,
  table: Table,
): Promise<Response> {
  const { query, preferences } = request
  const payload = parsePayload(request.body, request.headers.get('content-type'))
  if (!query.columns) assertSameKeys(payload)
  const { resolution } = preferences
  const conflict = resolution && { resolution, columns: query.onConflict ?? table.primaryKey }
  const result = await writePayload(request, tx, table, payload, conflict)
  const onlyUpdated = resolution === 'merge-duplicates' && result.updated >= result.rows
  const isCreated = !onlyUpdated || result.rows === 0
  return respond(request, result, {
    status: isCreated ? 201 : 200,
    range: contentRange(0, 0, preferences.count && result.rows),
    applied: ['resolution', 'missing', 'return', 'count'],
    location: locationOf(request, table, result),
  })
}

/** PUT: inserts or updates one row, which the URL names by its whole primary key. */
export async function putRow(request: RestRequest, tx: Queries, table: Table): Promise<Response> {
  const { query, preferences } = request
  const root = query.scopes.find(({ path }) => path.length === 0)
  if (root?.limit !== undefined || root?.offset !== undefined) {
    const message = 'limit/offset querystring parameters are not allowed for PUT'
    throw restError(400, 'PGRST114', message)
  }
  const named = new Map<string, string>()
  for (const condition of root?.conditions ?? []) {
    if (condition.kind === 'tree' || condition.negated) throw notByKey()
    const { field, operation } = condition
    const isEquality = operation.kind === 'compare' && operation.operator === 'eq'
    if (!isEquality || operation.quantifier || field.path.length > 0) throw notByKey()
    named.set(field.name, operation.value)
  }
  const { primaryKey } = table
  const isWholeKey = primaryKey.length === named.size && primaryKey.every((name) => named.has(name))
  if (!isWholeKey || named.size === 0) throw notByKey()

  const payload = parsePayload(request.body, request.headers.get('content-type'))
  const [row, another] = payload.rows
  const isNamed = primaryKey.every((name) => String(row?.[name]) === named.get(name))
  if (!isNamed || another) {
    throw restError(400, 'PGRST115', 'Payload values do not match URL in primary key column(s)')
  }
  const conflict: Conflict = { columns: primaryKey, resolution: 'merge-duplicates' }
  const result = await writePayload(request, tx, table, payload, conflict)
  const hasBody = preferences.return === 'representation'
  const isCreated = result.updated === 0
  return respond(request, result, {
    status: isCreated ? 201 : hasBody ? 200 : 204,
    applied: ['return'],
  })
}

const notByKey = () =>
  restError(
    405,
    'PGRST105',
    "Filters must include all and only primary key columns with 'eq' operators",
  )

/** PATCH on a table or view. */
export async function updateRows(
  request: RestRequest,
  tx: Queries,
  table: Table,
): Promise<Response> {
  const payload = parsePayload(request.body, request.headers.get('content-type'))
  const columns = request.query.columns ?? payload.columns
  if (columns.length === 0) {
    const nothing = { body: '[]', rows: 0, updated: 0 }
    assertSingle(nothing, request.format)
    return changed(request, nothing)
  }
  const result = await write(request, tx, table, (parameters, conditions) =>
    updateSql(
      parameters,
      table,
      { columns, json: payload.json },
      filtered(request, 'UPDATE', conditions()),
    ),
  )
  return changed(request, result)
}

/** DELETE on a table or view. */
export async function deleteRows(
  request: RestRequest,
  tx: Queries,
  table: Table,
): Promise<Response> {
  return changed(
    request,
    await write(request, tx, table, (_, conditions) =>
      deleteSql(table, filtered(request, 'DELETE', conditions())),
    ),
  )
}

function filtered({ needsFilter }: RestRequest, command: string, conditions: string[]): string[] {
  if (!needsFilter || conditions.length > 0) return conditions
  throw restError(400, '21000', `${command} requires a WHERE clause`)
}

function changed(request: RestRequest, result: Result): Response {
  const { preferences } = request
  assertMaxAffected(request, result.rows)
  return respond(request, result, {
    status: preferences.return === 'representation' ? 200 : 204,
    range: contentRange(
      0,
      request.method === 'PATCH' ? result.rows : 0,
      preferences.count && result.rows,
    ),
    applied: ['return', 'count', 'max-affected'],
  })
}

/** Inserts the rows of the body. `conflict` says what happens to rows that exist already. */
const writePayload = (
  request: RestRequest,
  tx: Queries,
  table: Table,
  payload: Payload,
  conflict?: Conflict,
) =>
  write(request, tx, table, (parameters) =>
    insertSql(parameters, table, {
      columns: request.query.columns ?? payload.columns,
      json: payload.json,
      fillDefaults: request.preferences.missing === 'default',
      conflict,
    }),
  )

/** Runs a write and returns what the response needs of the written rows. */
async function write(
  request: RestRequest,
  tx: Queries,
  table: Table,
  statement: (parameters: Parameters, conditions: () => string[]) => string,
): Promise<Result> {
  const { schema, query, preferences, format } = request
  const items = answeredItems(request, table)
  const node = planRead(schema, { name: table.name, table }, items, query.scopes)
  const parameters = new Parameters()
  const reading = new ReadSql(parameters)
  const changing = statement(parameters, () => reading.conditions(node))
  const hasRows = preferences.return === 'representation' || preferences.return === 'headers-only'
  const run: Statement = hasRows
    ? {
        source: `${changing} returning ${neededColumns(node)}`,
        rows: reading.page(
          { ...node, scope: { ...node.scope, limit: undefined, offset: undefined } },
          { from: `source as ${quoteName(node.alias)}`, isFiltered: true },
        ).rows,
      }
    : { source: `${changing} returning 1`, rows: 'select 1 from source' }
  // `locationOf` reads the new row's URL from a JSON array, whatever format the client accepts.
  const form = preferences.return === 'headers-only' ? JSON_LIST : format
  const result = await runStatement(tx, parameters, run, form)
  assertSingle(result, format)
  return result
}

/** The selected columns, or the primary key if the client only wants the new row's URL. */
function answeredItems({ query, preferences }: RestRequest, table: Table): SelectItem[] {
  if (preferences.return !== 'headers-only') return query.select
  return table.primaryKey.map((name) => ({
    kind: 'field',
    field: { name, path: [] },
    cast: 'text',
  }))
}

function locationOf(
  { preferences }: RestRequest,
  table: Table,
  result: Result,
): string | undefined {
  if (preferences.return !== 'headers-only' || result.rows !== 1) return undefined
  const [key] = JSON.parse(result.body) as Record<string, string>[]
  const filters = Object.entries(key ?? {}).map(
    ([name, value]) => `${encodeURIComponent(name)}=eq.${encodeURIComponent(value)}`,
  )
  return filters.length > 0 ? `/${encodeURIComponent(table.name)}?${filters.join('&')}` : undefined
}
