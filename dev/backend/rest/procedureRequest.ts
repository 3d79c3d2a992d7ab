/*
 * Handles a call of a procedure in two steps. `findCall` chooses the procedure from the method,
 * the argument names and the content type, without touching the database. `callProcedure` then
 * puts the call into a read statement with the select, filters and paging of the query, runs it in
 * the given transaction and builds the response. The arguments are held back in `from` until the
 * `Parameters` of that statement exist.
 */
import { type Queries } from '../database'
import { restError } from './errors'
import { type Condition } from './filterParser'
import { ownFormat } from './mediaType'
import { contentRange, pageRange, pageStatus } from './pageRange'
import { isJson, parseJson, parsePayload } from './payload'
import { argumentsJson, callSql, findProcedure, wholeBodyCallSql } from './procedureSql'
import { planRead } from './readPlan'
import { ReadSql } from './readSql'
import { assertMaxAffected, respond, type RestRequest } from './response'
import { type Procedure } from './schemaCache'
import { Parameters, quoteName } from './sql'
import { assertSingle, runStatement, type Statement } from './statement'
import { neededColumns } from './writeSql'

/** The procedure that a request calls. `from` returns the SQL of the call. */
export interface ProcedureCall {
  procedure: Procedure
  /**
   * Adds the argument values to `parameters`, so it should be called once, with the object that
   * the statement runs with.
   */
  from(parameters: Parameters): string
}

/** By content type: the type of the argument that takes such a body as a whole. */
const WHOLE_TYPES = new Map([
  ['text/plain', ['text']],
  ['text/xml', ['xml']],
  ['application/octet-stream', ['bytea']],
])

/** Chooses the procedure by the names of the arguments. */
export function findCall(request: RestRequest, name: string): ProcedureCall {
  const { method, schema, query, headers, body } = request
  if (method === 'GET' || method === 'HEAD') {
    // A repeated argument, as in `ids=1&ids=2`, counts as one name here, while `argumentsJson`
    // still sees both values.
    const given = [...new Set(query.args.map(([arg]) => arg))]
    const procedure = findProcedure(schema, name, given, [])
    const json = argumentsJson(procedure, query.args)
    return { procedure, from: (parameters) => callSql(parameters, procedure, given, json) }
  }
  if (method !== 'POST') {
    throw restError(405, 'PGRST101', `Cannot use the ${method} method on RPC`)
  }
  const contentType = headers.get('content-type')
  const wholeType = WHOLE_TYPES.get(contentType?.split(';')[0] ?? '')
  const { given, json } = wholeType ? { given: [], json: '' } : bodyArguments(request, contentType)
  // A match by names comes first. With no names given, a form without required arguments therefore
  // wins over one that takes the whole body.
  const procedure = findProcedure(schema, name, given, wholeType ?? ['json', 'jsonb'])
  // Depends on the procedure that was found and not on the content type, since a JSON object can
  // be either a set of arguments or a whole body.
  const isWhole = procedure.args[0]?.name === '' && procedure.args.length === 1
  return {
    procedure,
    from: (parameters) =>
      isWhole
        ? wholeBodyCallSql(parameters, procedure, body)
        : callSql(parameters, procedure, given, json),
  }
}

function bodyArguments({ body, query }: RestRequest, contentType: string | null) {
  // An empty body is a call without arguments.
  if (body.trim() === '') return { given: [], json: '{}' }
  // Only an object has argument names. Other JSON is for a procedure that takes the whole body.
  if (isJson(contentType) && !/^\s*\{/.test(body)) {
    // Parsed only to refuse invalid JSON before the database sees it. The empty `json` below is
    // not read, because `callSql` returns early when no names are given.
    parseJson(body)
    return { given: [], json: '' }
  }
  const { columns, json } = parsePayload(body, contentType)
  // Takes off the brackets that `Payload.json` always has: the body `{"a":1}` was stored as
  // `[{"a":1}]` and is an object again. Keys missing from `columns` in the query are not passed
  // on.
  return { given: query.columns ?? columns, json: json.slice(1, -1) }
}

export async function callProcedure(
  request: RestRequest,
  tx: Queries,
  { procedure, from }: ProcedureCall,
): Promise<Response> {
  const { schema, query, preferences, headers, maxRows, method } = request
  const format = procedure.media
    ? ownFormat(procedure.media, headers.get('accept'))
    : request.format
  if (preferences['max-affected'] !== undefined && !procedure.returnsSet) {
    const message =
      'Function must return SETOF or TABLE when max-affected preference is used with handling=strict'
    throw restError(400, 'PGRST128', message)
  }
  const parameters = new Parameters()
  const call = from(parameters)
  if (procedure.returnsVoid) {
    // Selects a constant, since there is no value to return but the procedure still has to run.
    const rows = `select 1 from ${call}`
    const result = await runStatement(tx, parameters, { rows }, format)
    return respond(request, result, { status: 204, applied: [] })
  }

  const isRead = method === 'GET' || method === 'HEAD'
  const { name, table, returnsSet } = procedure
  const node = planRead(schema, { name, table }, query.select, query.scopes)
  // The header `Range` counts only for GET and HEAD. A POST is paged by its query string alone.
  const range = pageRange(node.scope, isRead ? headers.get('range') : null, maxRows)
  if (returnsSet) node.scope = { ...node.scope, ...range }

  // Counting reads the rows twice, which must not call the procedure a second time.
  const alias = quoteName(name)
  // A single result needs no counting in SQL, as its total is set to 1 after the statement.
  const isCounted = returnsSet && preferences.count !== undefined
  // Functions that compute relationships take the whole row.
  const isWhole = node.embeds.some(({ relationship }) => relationship.kind === 'computed')
  // Reads just the columns that the select and the filters use. The filters run outside this
  // subquery, so their fields must be included even when the response does not show them. Both
  // forms have the same alias, so the reading code need not know which one it gets.
  const rowsOf =
    procedure.returnsRow && !isWhole
      ? `(select ${neededColumns(node, filteredFields(node.scope.conditions))} from ${call}) as ${alias}`
      : call
  const source = { from: isCounted ? `source as ${alias}` : rowsOf }
  const reading = new ReadSql(parameters)
  const { rows, total } = procedure.returnsRow
    ? reading.page(node, source)
    : reading.values(node, alias, source)
  // When counting, `source` selects from the alias only, because a call with arguments also has
  // the columns of `_args` beside it.
  const statement: Statement = {
    source: isCounted ? `select ${alias}.* from ${rowsOf}` : undefined,
    rows,
    total: isCounted ? total : undefined,
    value: procedure.returnsRow ? undefined : 'value',
    isSingle: !returnsSet,
  }
  const result = await runStatement(tx, parameters, statement, format)
  if (!returnsSet && preferences.count) result.total = 1
  // These checks need the number of rows, so they can only come after the statement has run.
  assertSingle(result, format)
  assertMaxAffected(request, result.rows)
  return respond(request, result, {
    format,
    status: pageStatus(range.offset, result.rows, result.total),
    range: contentRange(returnsSet ? range.offset : 0, result.rows, result.total),
    applied: ['count', 'max-affected'],
  })
}

/**
 * Groups of conditions can be nested, so this descends to the filters in them. A filter on a path
 * gives the name of its whole column.
 */
const filteredFields = (conditions: Condition[]): string[] =>
  conditions.flatMap((condition) =>
    condition.kind === 'filter' ? condition.field.name : filteredFields(condition.conditions),
  )
