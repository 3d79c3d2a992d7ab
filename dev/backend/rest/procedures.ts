/*
 * Answers a POST on a procedure from parsing to response in one pass. The procedure is found by
 * the argument names, its result is planned like the read of a table, and the call becomes the
 * `source` of the statement that the page is read from. Filters are applied inside `source`, while
 * the rest of the scope stays with the outer read. All SQL shares one `Parameters`, and the
 * statement runs as the caller.
 */
import { type Database } from '../database'
import { invalidBody, restError, unsupported } from './errors'
import { parseQuery } from './queryString'
import { planRead } from './readPlan'
import { ReadSql, select } from './readSql'
import { parsePayload, type RestRequest } from './requests'
import { type Procedure, type SchemaCache } from './schemaCache'
import { Parameters, quoteName } from './sql'
import { answer, type Statement } from './statement'
import { neededColumns } from './writeSql'

/** POST on a procedure, with its arguments as a JSON object. */
export async function callProcedure(
  request: RestRequest,
  db: Database,
  name: string,
): Promise<Response> {
  const { method, params, body, schema, caller, preferences } = request
  if (method !== 'POST') throw unsupported(`${method} requests to functions`)
  // An empty body is a call without arguments.
  const { json, rows, columns: given } = parsePayload(body || '{}')
  // The parsed body is always a list, so a single object counts as one row. A list with exactly
  // one object passes too, but `[]` does not.
  if (rows.length !== 1) throw invalidBody('The arguments must be a JSON object')
  const procedure = findProcedure(schema, name, given)
  const { result, returnsVoid, returnsRow, returnsSet, volatile } = procedure

  const node = planRead(schema, result, parseQuery(params))
  const parameters = new Parameters()
  const reading = new ReadSql(parameters)
  const call = callSql(parameters, procedure, given, json)
  // Counting reads the rows twice, but must not call the function twice: they come from `source`,
  // which has filtered them already.
  const filtered = { ...node, scope: { ...node.scope, conditions: [] } }
  // `source` gets the alias of the node, so that column references written for the node still
  // work.
  const from = `source as ${quoteName(node.alias)}`
  // The filters use the original `node` here. They are evaluated next to the call itself, so they
  // can test columns that `neededColumns` does not pass on.
  const statement: Statement = {
    ...reading.page(filtered, from, preferences.includes('count=exact')),
    source: select(neededColumns(node), call, reading.conditions(node)),
    value: returnsRow ? undefined : name,
    isObject: !returnsSet,
  }
  // Without a result there is nothing to send, hence the status 204 and no body.
  const form = returnsVoid ? { status: 204, hasBody: false } : {}
  // Only volatile procedures may write, so the others get a read-only transaction.
  return db.asCaller(caller, (tx) => answer(request, tx, parameters, statement, form), {
    readOnly: !volatile,
  })
}

/** Finds the one procedure that takes arguments with these names. */
function findProcedure(schema: SchemaCache, name: string, given: string[]): Procedure {
  const named = schema.procedures.get(name) ?? []
  // Every given name has to exist and every required argument has to be given. Optional arguments
  // may be missing, so one request can fit several overloads.
  const matching = named.filter(
    ({ args }) =>
      given.every((key) => args.some((arg) => arg.name === key)) &&
      args.every((arg) => !arg.required || given.includes(arg.name)),
  )
  // The first two matches are enough to tell none, one and several apart.
  const [only, another] = matching
  // Passes on all forms with this name, not just the matching ones, so that the hint can show the
  // arguments of the first.
  if (!only) throw notFound(name, named, given)
  if (another) throw ambiguous(name, matching)
  return only
}

function ambiguous(name: string, procedures: Procedure[]) {
  const forms = procedures.map(({ args }) => {
    const list = args.map((arg) => `${arg.name} => ${arg.type}`).join(', ')
    return `public.${name}(${list})`
  })
  return restError(
    300,
    'PGRST203',
    `Could not choose the best candidate function between: ${forms.join(', ')}`,
    {
      hint:
        'Try renaming the parameters or the function itself in the database ' +
        'so function overloading can be resolved',
    },
  )
}

/**
 * The hint is null if no procedure has this name. Otherwise it lists the arguments of the first
 * form, as in `public.add(a, b)`.
 */
function notFound(name: string, [known]: Procedure[], given: string[]) {
  const list = given.length > 0 ? `(${given.join(', ')})` : ' without parameters'
  const message = `Could not find the function public.${name}${list} in the schema cache`
  const names = known?.args.map((arg) => arg.name).join(', ')
  return restError(404, 'PGRST202', message, {
    hint: known ? `Perhaps you meant to call the function public.${name}(${names})` : null,
  })
}

/** The SQL of a call, for use after `from`. The arguments are read from a JSON array. */
function callSql(
  parameters: Parameters,
  procedure: Procedure,
  given: string[],
  json: string,
): string {
  const name = quoteName(procedure.name)
  // The alias is the name of the result, which can differ from that of the procedure, and the read
  // plan refers to the rows by it.
  const alias = quoteName(procedure.result.name)
  // Leaves out arguments that were not given, so that Postgres fills in their defaults.
  const args = procedure.args.filter((arg) => given.includes(arg.name))
  // A column list for `_args` cannot be empty, so this case needs a call without JSON.
  if (args.length === 0) return `"public".${name}() as ${alias}`
  const types = args.map((arg) => `${quoteName(arg.name)} ${arg.type}`)
  const values = args.map((arg) => `${quoteName(arg.name)} => "_args".${quoteName(arg.name)}`)
  // Reads a record set because `json` is a list. Its single object gives one row of `_args`, and
  // `lateral` runs the procedure once for each row, so `callProcedure` has to make sure that there
  // is just one.
  return (
    `json_to_recordset(${parameters.typed(json, 'json')}) as "_args"(${types.join(', ')}), ` +
    `lateral "public".${name}(${values.join(', ')}) as ${alias}`
  )
}
