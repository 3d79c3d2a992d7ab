/*
 * Builds the text of inserts, updates and deletes, and the column list for their `returning`
 * clause, which the caller appends. The payload travels as one JSON parameter that Postgres
 * unfolds into rows named `_body`, so its values never appear in the text. Column names of a
 * payload are looked up in the table's known columns first, then quoted.
 */
import { restError } from './errors'
import { type ReadNode } from './readPlan'
import { type Column, type Table } from './schemaCache'
import { quoteName, type Parameters } from './sql'

interface Conflict {
  columns: string[]
  /** Whether existing rows are updated, and not left alone. */
  updates: boolean
}

const target = (table: Table) => `"public".${quoteName(table.name)}`

const columnsOf = (table: Table, names: string[]): Column[] =>
  names.map((name) => table.columns.get(name) ?? unknownColumn(table, name))

/**
 * The return type `never` lets `columnsOf` use this after `??` and still yield plain columns.
 */
function unknownColumn(table: Table, name: string): never {
  throw restError(
    400,
    'PGRST204',
    `Could not find the '${name}' column of '${table.name}' in the schema cache`,
  )
}

export function insertSql(
  parameters: Parameters,
  table: Table,
  { columns: names, json, conflict }: { columns: string[]; json: string; conflict?: Conflict },
): string {
  const columns = columnsOf(table, names)
  const list = columns.map(({ name }) => quoteName(name)).join(', ')
  if (columns.length === 0) {
    // With no columns there is no list to insert. An empty array must write nothing, yet remain an
    // insert that accepts `returning`, hence the select that yields no rows; otherwise a row of
    // defaults is written.
    const isEmpty = (JSON.parse(json) as unknown[]).length === 0
    if (!isEmpty) return `insert into ${target(table)} default values`
    return `insert into ${target(table)} select ${target(table)}.* from ${target(table)} where false`
  }
  // For `title` and `composer_id` this gives `insert into "public"."works" ("title",
  // "composer_id") select "_body"."title", "_body"."composer_id" from …`. Columns outside the list
  // keep their defaults, whereas a listed one that is absent from an object becomes null.
  const rows = recordset(parameters, columns, json)
  return (
    `insert into ${target(table)} (${list}) select ${columns.map(givenValue).join(', ')} from ${rows}` +
    (conflict ? conflictSql(table, columns, conflict) : '')
  )
}

function conflictSql(table: Table, columns: Column[], { columns: keys, updates }: Conflict) {
  const arbiters = columnsOf(table, keys).map(({ name }) => quoteName(name))
  // Without a conflict target, `do nothing` covers conflicts with any unique constraint. `do
  // update` requires a target in Postgres, so without key columns the statement stays a plain
  // insert.
  if (!updates) {
    return ` on conflict${arbiters.length > 0 ? ` (${arbiters.join(', ')})` : ''} do nothing`
  }
  if (arbiters.length === 0) return ''
  // `excluded` is the row that was proposed for insertion. Only the given columns are overwritten;
  // the others of an existing row keep their values.
  const sets = columns.map(({ name }) => `${quoteName(name)} = excluded.${quoteName(name)}`)
  return ` on conflict (${arbiters.join(', ')}) do update set ${sets.join(', ')}`
}

const givenValue = ({ name }: Column): string => `"_body".${quoteName(name)}`

/** The rows of a JSON text with the types of the table's columns. */
function recordset(parameters: Parameters, columns: Column[], json: string): string {
  const types = columns.map(({ name, type }) => `${quoteName(name)} ${type}`).join(', ')
  return `json_to_recordset(${parameters.typed(json, 'json')}) as "_body"(${types})`
}

export function updateSql(
  parameters: Parameters,
  table: Table,
  { columns: names, json }: { columns: string[]; json: string },
  tests: string[],
): string {
  const columns = columnsOf(table, names)
  const sets = columns.map((column) => `${quoteName(column.name)} = ${givenValue(column)}`)
  const rows = recordset(parameters, columns, json)
  // `limit 1` leaves one source row. With several, each table row would match all of them, and
  // which one won would be undefined. The outer alias repeats `_body` because `givenValue` refers
  // to it.
  return (
    `update ${target(table)} set ${sets.join(', ')} ` +
    `from (select * from ${rows} limit 1) as "_body"${where(tests)}`
  )
}

export const deleteSql = (table: Table, tests: string[]): string =>
  `delete from ${target(table)}${where(tests)}`

/**
 * No tests means no clause, and so the whole table. Callers that don't want this must check
 * beforehand.
 */
const where = (tests: string[]) => (tests.length > 0 ? ` where ${tests.join(' and ')}` : '')

/**
 * The columns that a response needs of the rows of a write or a call: the caller may not be allowed
 * to read all. As in PostgREST, the rows can't be ordered by other columns.
 */
export function neededColumns(node: ReadNode): string {
  const own = quoteName(node.alias)
  const names = new Set<string>()
  let everything = false
  for (const item of node.items) {
    if (item.kind === 'all') everything = true
    else if (item.kind === 'field') names.add(item.field.name)
  }
  // Embedded rows are joined to the written ones afterwards, so the columns on this side of the
  // relationship are needed even if not selected. Selecting `title,composers(last_name)` from
  // `works` also returns `composer_id`.
  for (const { relationship } of node.embeds) {
    const { columns } = relationship.kind === 'key' ? relationship : relationship.toJunction
    for (const [here] of columns) names.add(here)
  }
  const { columns: known } = node.table
  // Beside `*`, only names that aren't known columns are added, as the others are already in it.
  // If no columns are known at all, `*` stands alone.
  const columns = [...names]
    .filter((name) => !everything || (known.size > 0 && !known.has(name)))
    .map((name) => `${own}.${quoteName(name)}`)
  // The qualified `*` matters in an update, where a bare one would also return the columns of
  // `_body`.
  if (everything) columns.unshift(`${own}.*`)
  return columns.length > 0 ? columns.join(', ') : '1'
}
