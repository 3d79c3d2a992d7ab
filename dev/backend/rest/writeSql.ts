import { restError } from './errors'
import { type ReadNode } from './readPlan'
import { type Column, type Table } from './schemaCache'
import { quoteName, type Parameters } from './sql'

/** The database setting in which an upsert counts the rows that it updates instead of inserting. */
export const UPDATED_ROWS = 'request.updated_rows'

export interface Conflict {
  columns: string[]
  resolution: 'merge-duplicates' | 'ignore-duplicates'
}

export interface InsertOptions {
  columns: string[]
  json: string
  /** Fill missing keys with the columns' defaults, not with null. */
  fillDefaults: boolean
  conflict?: Conflict
}

const target = (table: Table) => `"public".${quoteName(table.name)}`

const columnsOf = (table: Table, names: string[]): Column[] =>
  names.map((name) => table.columns.get(name) ?? unknownColumn(table, name))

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
  { columns: names, json, fillDefaults, conflict }: InsertOptions,
): string {
  const columns = columnsOf(table, names)
  const list = columns.map(({ name }) => quoteName(name)).join(', ')
  if (columns.length === 0) {
    const isEmpty = (JSON.parse(json) as unknown[]).length === 0
    if (!isEmpty) return `insert into ${target(table)} default values`
    return `insert into ${target(table)} select ${target(table)}.* from ${target(table)} where false`
  }
  const rows = recordset(parameters, columns, json, fillDefaults)
  return (
    `insert into ${target(table)} (${list}) select ${columns.map(givenValue).join(', ')} from ${rows}` +
    (conflict ? conflictSql(table, columns, conflict) : '')
  )
}

function conflictSql(table: Table, columns: Column[], { columns: keys, resolution }: Conflict) {
  const arbiters = columnsOf(table, keys).map(({ name }) => quoteName(name))
  if (resolution === 'ignore-duplicates') {
    return ` on conflict${arbiters.length > 0 ? ` (${arbiters.join(', ')})` : ''} do nothing`
  }
  if (arbiters.length === 0) return ''
  const sets = columns.map(({ name }) => `${quoteName(name)} = excluded.${quoteName(name)}`)
  return (
    ` on conflict (${arbiters.join(', ')}) do update set ${sets.join(', ')} where set_config(` +
    `'${UPDATED_ROWS}', (${updatedRows} + 1)::text, true) is not null`
  )
}

export const updatedRows = `coalesce(nullif(current_setting('${UPDATED_ROWS}', true), ''), '0')::integer`

const givenValue = ({ name, fromJson }: Column): string =>
  `${fromJson ?? ''}("_body".${quoteName(name)})`

/** The rows of a JSON text with the types of the table's columns. */
function recordset(
  parameters: Parameters,
  columns: Column[],
  json: string,
  fillDefaults: boolean,
): string {
  const types = columns
    .map(({ name, type, fromJson }) => `${quoteName(name)} ${fromJson ? 'json' : type}`)
    .join(', ')
  const defaults = columns.filter((column) => column.default !== null)
  if (!fillDefaults || defaults.length === 0) {
    return `json_to_recordset(${parameters.typed(json, 'json')}) as "_body"(${types})`
  }
  const values = defaults.map(
    (column) => `${parameters.typed(column.name, 'text')}, ${column.default}`,
  )
  return (
    `jsonb_to_recordset((select jsonb_agg(jsonb_build_object(${values.join(', ')}) || "_given") ` +
    `from jsonb_array_elements(${parameters.typed(json, 'jsonb')}) as "_given")) as "_body"(${types})`
  )
}

export function updateSql(
  parameters: Parameters,
  table: Table,
  { columns: names, json }: { columns: string[]; json: string },
  tests: string[],
): string {
  const columns = columnsOf(table, names)
  const sets = columns.map((column) => `${quoteName(column.name)} = ${givenValue(column)}`)
  const rows = recordset(parameters, columns, json, false)
  return (
    `update ${target(table)} set ${sets.join(', ')} ` +
    `from (select * from ${rows} limit 1) as "_body"${where(tests)}`
  )
}

export const deleteSql = (table: Table, tests: string[]): string =>
  `delete from ${target(table)}${where(tests)}`

const where = (tests: string[]) => (tests.length > 0 ? ` where ${tests.join(' and ')}` : '')

/**
 * The columns that a response needs of the rows of a write or a call: the caller may not be allowed
 * to read all. As in PostgREST, the rows can't be ordered by other columns.
 */
export function neededColumns(node: ReadNode, others: string[] = []): string {
  const own = quoteName(node.alias)
  const names = new Set(others)
  let everything = false
  for (const item of node.items) {
    if (item.kind === 'all') everything = true
    else if (item.kind === 'field' && item.field) names.add(item.field.name)
  }
  for (const { relationship } of node.embeds) {
    const columns =
      relationship.kind === 'junction'
        ? relationship.toJunction.columns
        : relationship.kind === 'key'
          ? relationship.columns
          : []
    for (const [here] of columns) names.add(here)
  }
  const columns = [...names]
    .filter((name) => !everything || node.table?.columns.has(name) === false)
    .map((name) => `${own}.${quoteName(name)}`)
  if (everything) columns.unshift(`${own}.*`)
  return columns.length > 0 ? columns.join(', ') : '1'
}
