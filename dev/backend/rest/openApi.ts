/*
 * Builds a Swagger 2.0 document from the schema cache alone, without a query. Each table gets a
 * path and a definition of the same name, and the path refers to the definition for its rows.
 * Procedures get a path under `/rpc/` that describes their arguments in place. Column and argument
 * types go through the same mapping from Postgres to JSON types.
 */
import { type Relationship } from './relationships'
import { type Column, type Procedure, type SchemaCache, type Table } from './schemaCache'

/** The OpenAPI description of all tables and procedures, which the root URL returns. */
export function describeSchema(
  { tables, procedures, relationships }: SchemaCache,
  baseUrl: string,
): object {
  const all = [...tables.values()]
  // Only the host and port of `baseUrl` are used, since `basePath` is fixed. A table `films`
  // becomes the path `/films` and the definition `films`.
  return {
    swagger: '2.0',
    info: { title: 'Tables and procedures', version: '1' },
    host: new URL(baseUrl).host,
    basePath: '/rest/v1',
    schemes: ['http'],
    consumes: ['application/json', 'text/csv'],
    produces: ['application/json', 'text/csv'],
    paths: Object.fromEntries([
      ['/', { get: { tags: ['Introspection'], responses: { 200: { description: 'OK' } } } }],
      ...all.map((table) => [`/${table.name}`, tablePath(table)]),
      ...[...procedures].map(([name, forms]) => [`/rpc/${name}`, procedurePath(name, forms)]),
    ]),
    definitions: Object.fromEntries(
      all.map((table) => [table.name, definition(table, relationships.get(table.name) ?? [])]),
    ),
  }
}

function tablePath({ name, writes }: Table): object {
  const rows = { type: 'array', items: { $ref: `#/definitions/${name}` } }
  const answers: [string, object][] = [
    ['GET', { 200: { description: 'OK', schema: rows }, 206: { description: 'Partial Content' } }],
    ['POST', { 201: { description: 'Created' } }],
    ['PATCH', { 204: { description: 'No Content' } }],
    ['DELETE', { 204: { description: 'No Content' } }],
  ]
  // `writes` holds method names in upper case, while the keys of a path are in lower case. A table
  // with only `POST` in it gets `get` and `post`.
  return Object.fromEntries(
    answers
      .filter(([method]) => method === 'GET' || writes.includes(method))
      .map(([method, responses]) => [method.toLowerCase(), { tags: [name], responses }]),
  )
}

/**
 * Overloads share one path, so only the first form is described.
 */
function procedurePath(name: string, [procedure]: Procedure[]): object {
  const args = procedure?.args ?? []
  const schema = {
    type: 'object',
    required: args.filter(({ required }) => required).map((arg) => arg.name),
    properties: Object.fromEntries(args.map((arg) => [arg.name, typeOf(arg.type)])),
  }
  const call = { tags: [`(rpc) ${name}`], responses: { 200: { description: 'OK' } } }
  const post = { ...call, parameters: [{ name: 'args', in: 'body', required: true, schema }] }
  // A volatile procedure may change data, so it is not offered for GET.
  return procedure?.volatile ? { post } : { get: call, post }
}

function definition({ columns, primaryKey }: Table, relationships: Relationship[]): object {
  const describe = ({ name, type }: Column) => {
    const notes = [
      ...(primaryKey.includes(name) ? ['This is a Primary Key.<pk/>'] : []),
      ...relationships.flatMap((relationship) => referenceNote(name, relationship)),
    ]
    // Columns without notes get no `description` key at all, rather than an empty one.
    const description = notes.length > 0 ? { description: `Note:\n${notes.join('\n')}` } : {}
    return { ...description, ...typeOf(type) }
  }
  const all = [...columns.values()]
  return {
    type: 'object',
    required: all.filter(({ required }) => required).map(({ name }) => name),
    properties: Object.fromEntries(all.map((column) => [column.name, describe(column)])),
  }
}

/**
 * Gives a list so that `flatMap` drops relationships without a note. Only the side that holds the
 * key is described, and keys that lead to a view are left out. With the pair `director_id`, `id`
 * to `directors`, the column `director_id` is noted as a key to `directors.id`.
 */
function referenceNote(name: string, relationship: Relationship): string[] {
  if (relationship.kind !== 'key' || !relationship.holdsKey || relationship.to.isView) return []
  return relationship.columns
    .filter(([here]) => here === name)
    .map(([, there]) => {
      const table = relationship.to.name
      return `This is a Foreign Key to \`${table}.${there}\`.<fk table='${table}' column='${there}'/>`
    })
}

/**
 * The second pattern has no end anchor, so that `numeric(10,2)` is a number too.
 */
const JSON_TYPES: [RegExp, string][] = [
  [/^(smallint|integer|bigint)$/, 'integer'],
  [/^(numeric|real|double precision)/, 'number'],
  [/^boolean$/, 'boolean'],
]

function typeOf(format: string): object {
  if (format === 'json' || format === 'jsonb') return { format }
  // Peels off one pair of brackets at a time: `integer[]` is an array whose items have the format
  // and type `integer`.
  if (format.endsWith('[]')) return { format, type: 'array', items: typeOf(format.slice(0, -2)) }
  return { format, type: JSON_TYPES.find(([pattern]) => pattern.test(format))?.[1] ?? 'string' }
}
