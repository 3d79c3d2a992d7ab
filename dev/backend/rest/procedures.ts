import { type Database } from '../database'
import { invalidBody, restError, unsupported } from './errors'
import { parseQuery } from './queryString'
import { MAX_ROWS, parsePayload, type RestRequest } from './requests'
import { type Procedure, type SchemaCache } from './schemaCache'
import { Parameters, quoteName } from './sql'
import { answer } from './statement'

/** POST on a procedure, with its arguments as a JSON object. */
export async function callProcedure(
  request: RestRequest,
  db: Database,
  name: string,
): Promise<Response> {
  const { method, body, schema, caller, preferences } = request
  if (method !== 'POST') throw unsupported(`${method} requests to functions`)
  if (preferences.includes('count=exact')) throw unsupported('counting the result of a function')
  const { json, rows, columns: given } = parsePayload(body || '{}')
  if (rows.length !== 1) throw invalidBody('The arguments must be a JSON object')
  const procedure = findProcedure(schema, name, given)
  const { returnsVoid, returnsRow, returnsSet, volatile } = procedure

  const parameters = new Parameters()
  const call = callSql(parameters, procedure, given, json)
  const statement = {
    rows: `select ${resultSql(request, procedure)} from ${call} limit ${MAX_ROWS}`,
    hasValues: !returnsVoid && !returnsRow,
    isObject: !returnsSet,
  }
  const form = returnsVoid ? { status: 204, hasBody: false } : {}
  return db.asCaller(caller, (tx) => answer(request, tx, parameters, statement, form), {
    readOnly: !volatile,
  })
}

/** What a response needs of the result: a value, or the selected columns of its rows. */
function resultSql({ params }: RestRequest, { name, returnsVoid, returnsRow }: Procedure): string {
  const { select, scopes } = parseQuery(params)
  const own = quoteName(name)
  const columns = select.map((item) => {
    if (item.kind === 'all') return `${own}.*`
    if (item.kind === 'embed') throw unsupported('related rows in the result of a function')
    if (item.field.path.length > 0) throw unsupported('parts of JSON in the result of a function')
    return `${own}.${quoteName(item.field.name)} as ${quoteName(item.alias ?? item.field.name)}`
  })
  if (scopes.length > 0) throw unsupported('filters, order and limit for the result of a function')
  if (returnsVoid) return '1'
  return returnsRow ? columns.join(', ') : `${own} as "value"`
}

/** Finds the one procedure that takes arguments with these names. */
function findProcedure(schema: SchemaCache, name: string, given: string[]): Procedure {
  const named = schema.procedures.get(name) ?? []
  const matching = named.filter(
    ({ args }) =>
      given.every((key) => args.some((arg) => arg.name === key)) &&
      args.every((arg) => !arg.required || given.includes(arg.name)),
  )
  const [only, another] = matching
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
  const args = procedure.args.filter((arg) => given.includes(arg.name))
  if (args.length === 0) return `"public".${name}() as ${name}`
  const types = args.map((arg) => `${quoteName(arg.name)} ${arg.type}`)
  const values = args.map((arg) => `${quoteName(arg.name)} => "_args".${quoteName(arg.name)}`)
  return (
    `json_to_recordset(${parameters.typed(json, 'json')}) as "_args"(${types.join(', ')}), ` +
    `lateral "public".${name}(${values.join(', ')}) as ${name}`
  )
}
