/*
 * Matches requests to procedures and writes the SQL of the call. `findProcedure` compares argument
 * names with the overloads in the schema cache, and falls back to a form that takes the whole
 * body. The arguments then travel as one JSON object, which Postgres itself converts to the
 * declared types. A GET request first needs `argumentsJson` to build that object from its strings.
 */
import { closestName } from './closestName'
import { restError } from './errors'
import { type Argument, type Procedure, type SchemaCache } from './schemaCache'
import { quoteName, type Parameters } from './sql'

/** Whether a procedure has a single unnamed argument, which takes the whole request body. */
const takesWholeBody = ({ args: [first, second] }: Procedure, types: string[]): boolean =>
  first !== undefined && second === undefined && first.name === '' && types.includes(first.type)

/**
 * Checks both directions: no given name may be unknown, and no required argument may be missing.
 * An unnamed argument cannot be given by name.
 */
function takesArguments({ args }: Procedure, given: string[]): boolean {
  return (
    given.every((name) => args.some((arg) => arg.name === name && name !== '')) &&
    args.every((arg) => !arg.required || given.includes(arg.name))
  )
}

/** The one procedure that takes these arguments, or the body as a whole. */
export function findProcedure(
  schema: SchemaCache,
  name: string,
  given: string[],
  bodyTypes: string[],
): Procedure {
  const named = schema.procedures.get(name) ?? []
  const matching = named.filter((procedure) => takesArguments(procedure, given))
  // Defaults can cause this: with the forms `f(a)` and `f(a, b)`, where `b` is optional, giving
  // only `a` fits both.
  if (matching.length > 1) throw ambiguous(name, matching)
  const found = matching[0] ?? named.find((procedure) => takesWholeBody(procedure, bodyTypes))
  if (!found) throw procedureNotFound(schema, name, given, bodyTypes)
  return found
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

export function procedureNotFound(
  schema: SchemaCache,
  name: string,
  given: string[],
  bodyTypes: string[],
) {
  // The number of `bodyTypes` tells the kind of request: none for GET, two for JSON or a form, and
  // one for a body that is taken as a whole.
  const list = given.join(', ')
  const none = ' without parameters'
  // A text, XML or binary body has no argument names to search by.
  const isUnnamed = bodyTypes.length === 1
  const whole = ` with a single unnamed ${bodyTypes.join('/')} parameter`
  const named = given.length > 0 ? ` with parameter${given.length > 1 ? 's' : ''} ${list}` : none
  // For `a` and `b` in a JSON body this reads: with parameters a, b or with a single unnamed
  // json/jsonb parameter.
  const searched = isUnnamed ? whole : named + (bodyTypes.length > 0 ? ` or${whole}` : '')
  const signature = isUnnamed ? '' : given.length > 0 ? `(${list})` : none
  return restError(
    404,
    'PGRST202',
    `Could not find the function public.${name}${signature} in the schema cache`,
    {
      details:
        `Searched for the function public.${name}${searched}, ` +
        'but no matches were found in the schema cache.',
      hint: hintFor(schema, name),
    },
  )
}

function hintFor(schema: SchemaCache, name: string): string | null {
  const [own] = schema.procedures.get(name) ?? []
  // If the name exists, the arguments were wrong, so the hint repeats the name with the arguments
  // of its first form. Otherwise it offers a similar name without arguments, or is null if there
  // is none.
  const guess = own ? name : closestName(name, schema.procedures.keys())
  if (guess === undefined) return null
  const list = own && own.args.length > 0 ? `(${own.args.map((arg) => arg.name).join(', ')})` : ''
  return `Perhaps you meant to call the function public.${guess}${list}`
}

/** The SQL of a call, for use after `from`. The arguments are read from a JSON object. */
export function callSql(
  parameters: Parameters,
  procedure: Procedure,
  given: string[],
  json: string,
): string {
  const name = quoteName(procedure.name)
  // Arguments that were not given are left out of the call, so that their defaults in the database
  // apply.
  const args = procedure.args.filter((arg) => given.includes(arg.name))
  // `json_to_record` needs at least one column, so a call without arguments does without it and
  // `json` goes unused.
  if (args.length === 0) return `"public".${name}() as ${name}`
  const types = args.map((arg) => `${quoteName(arg.name)} ${arg.type}`).join(', ')
  const values = args.map((arg) => {
    const value = `${quoteName(arg.name)} => "_args".${quoteName(arg.name)}`
    // The value is already an array here, and `variadic` makes Postgres take it as the whole list
    // instead of as one element.
    return arg.variadic ? `variadic ${value}` : value
  })
  // `lateral` lets the call read the columns of `_args` before it. For `f(id integer)` the record
  // has one column `"id" integer`, passed on as `"id" => "_args"."id"`.
  return (
    `json_to_record(${parameters.typed(json, 'json')}) as "_args"(${types}), ` +
    `lateral "public".${name}(${values.join(', ')}) as ${name}`
  )
}

/** The call of a procedure that takes the request body as its only argument. */
export function wholeBodyCallSql(
  parameters: Parameters,
  procedure: Procedure,
  body: string,
): string {
  const name = quoteName(procedure.name)
  // The body is passed on unparsed and cast to the declared type of the argument.
  return `"public".${name}(${parameters.add(body)}::${procedure.args[0]?.type ?? 'json'}) as ${name}`
}

/** Turns the arguments of a GET request, which are all strings, into one JSON object. */
export function argumentsJson(procedure: Procedure, given: [string, string][]): string {
  const parts = procedure.args.flatMap((arg) => {
    const values = given.flatMap(([name, value]) => (name === arg.name ? [value] : []))
    // For an argument that is not variadic, the last of several values counts.
    const last = values.at(-1)
    if (last === undefined) return []
    return [`${JSON.stringify(arg.name)}:${argumentJson(arg, values, last)}`]
  })
  return `{${parts.join(',')}}`
}

function argumentJson(arg: Argument, values: string[], last: string): string {
  if (arg.variadic) return JSON.stringify(values)
  // Numbers and dates stay JSON strings, as Postgres converts them to the column types of `_args`:
  // `"5"` becomes the integer 5.
  if (arg.type !== 'json' && arg.type !== 'jsonb') return JSON.stringify(last)
  try {
    // Only a check. The original text goes into the object, so that large numbers are not rounded.
    JSON.parse(last)
    return last
  } catch {
    throw restError(400, '22P02', `invalid input syntax for type ${arg.type}`)
  }
}
