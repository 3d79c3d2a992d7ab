/*
 * Reads tables, keys and functions from the PostgreSQL catalogs and links them into one in-memory
 * `SchemaCache`. `loadSchema` runs the three queries, builds one `Table` object per relation, and
 * resolves column numbers to names. From these it derives foreign keys, the origins of view
 * columns and finally the relationships. Tables outside `public` take part in this, but are left
 * out of the `tables` map.
 */
import { type Queries } from '../database'
import { relationshipsOf, type ForeignKey, type Relationship } from './relationships'
import { originsOf } from './viewOrigins'

export interface Column {
  name: string
  type: string
}

/**
 * There is one object per relation, and relationships compare tables by identity, so a copy would
 * no longer match.
 */
export interface Table {
  id: number
  name: string
  isView: boolean
  /** Whether it is in the schema `public`. Other tables can be read only through views. */
  isPublic: boolean
  columns: Map<string, Column>
  /**
   * Empty if there is none. Views start empty too; `relationshipsOf` fills in the key of public
   * views later.
   */
  primaryKey: string[]
  /** The columns of each unique index over all rows, including the primary key. */
  uniques: string[][]
}

interface Argument {
  name: string
  type: string
  required: boolean
}

export interface Procedure {
  name: string
  args: Argument[]
  volatile: boolean
  returnsSet: boolean
  returnsVoid: boolean
  /** Whether a result is a row and not a single value. */
  returnsRow: boolean
  /** The table whose rows it returns, or a stand-in without columns. */
  result: Table
}

export interface SchemaCache {
  tables: Map<string, Table>
  /**
   * A list, because overloaded functions share a name.
   */
  procedures: Map<string, Procedure[]>
  /** By the name of the table they start from. */
  relationships: Map<string, Relationship[]>
}

/**
 * Covers all schemas but the system ones, since views in `public` can show tables from elsewhere.
 * Columns carry their `attnum` because dropped columns leave gaps, so a position in the list would
 * not identify them. Partial and expression indexes are skipped: they do not make plain columns
 * unique over all rows. `definition` is the stored query tree of a view and null for ordinary
 * tables.
 */
const TABLES = `
select c.oid::int as id, c.relname as name, c.relkind in ('v', 'm') as "isView",
  c.relnamespace = 'public'::regnamespace as "isPublic",
  coalesce((
    select json_agg(json_build_object(
      'number', a.attnum,
      'name', a.attname,
      'type', format_type(a.atttypid, a.atttypmod)) order by a.attnum)
    from pg_attribute a
    where a.attrelid = c.oid and a.attnum > 0 and not a.attisdropped), '[]') as columns,
  coalesce((
    select json_agg(json_build_object('primary', i.indisprimary, 'columns', i.indkey::int2[]))
    from pg_index i
    where i.indrelid = c.oid and i.indisunique and i.indpred is null and i.indexprs is null), '[]')
    as uniques,
  (select r.ev_action::text from pg_rewrite r where r.ev_class = c.oid and r.rulename = '_RETURN')
    as definition
from pg_class c
where c.relnamespace::regnamespace::text !~ '^(pg_|information_schema$)'
  and c.relkind in ('r', 'p', 'v', 'm', 'f')
order by c.relname`

/**
 * `conparentid = 0` leaves out the copies of a constraint that PostgreSQL creates for partitions.
 */
const FOREIGN_KEYS = `
select k.conname as name, k.conrelid::int as "from", k.confrelid::int as "to",
  to_json(k.conkey) as "fromColumns", to_json(k.confkey) as "toColumns"
from pg_constraint k
where k.contype = 'f' and k.conparentid = 0
order by k.conname`

/**
 * `proallargtypes` and `proargmodes` are null if a function has only input arguments, hence the
 * fallbacks. `with ordinality` counts from 1, as the indexes of `proargnames` do. Without the
 * outer `coalesce`, `returnsRow` could be null instead of false.
 */
const PROCEDURES = `
select p.proname as name, p.provolatile = 'v' as volatile, p.proretset as "returnsSet",
  p.prorettype = 'void'::regtype as "returnsVoid",
  t.typtype = 'c' or p.prorettype = 'record'::regtype
    or coalesce(p.proargmodes::text[] && '{o,b,t}', false) as "returnsRow",
  t.typrelid::int as "tableId", p.pronargs - p.pronargdefaults as required,
  coalesce((
    select json_agg(json_build_object(
      'name', coalesce(p.proargnames[n], ''),
      'type', format_type(a.type, -1)) order by n)
    from unnest(coalesce(p.proallargtypes, p.proargtypes::oid[])) with ordinality as a(type, n)
    where p.proargmodes is null or p.proargmodes[n] in ('i', 'b')), '[]') as args
from pg_proc p join pg_type t on t.oid = p.prorettype
where p.pronamespace = 'public'::regnamespace and p.prokind = 'f'
order by p.proname, p.oid`

interface TableRow {
  id: number
  name: string
  isView: boolean
  isPublic: boolean
  columns: (Column & { number: number })[]
  uniques: { primary: boolean; columns: number[] }[]
  definition: string | null
}

interface ForeignKeyRow {
  name: string
  from: number
  to: number
  fromColumns: number[]
  toColumns: number[]
}

interface ProcedureRow extends Omit<Procedure, 'args' | 'result'> {
  tableId: number
  required: number
  args: Omit<Argument, 'required'>[]
}

/** Reads what the REST layer has to know of the schema `public`. */
export async function loadSchema(tx: Queries): Promise<SchemaCache> {
  const { rows: tableRows } = await tx.query<TableRow>(TABLES)
  const { rows: keyRows } = await tx.query<ForeignKeyRow>(FOREIGN_KEYS)
  const { rows: procedureRows } = await tx.query<ProcedureRow>(PROCEDURES)

  // Column numbers are unique only within a table, so the key joins both: column 3 of table 16400
  // is `16400.3`.
  const columnName = new Map(
    tableRows.flatMap((table) =>
      table.columns.map(({ number, name }) => [`${table.id}.${number}`, name] as const),
    ),
  )
  const namesOf = (table: number, numbers: number[]) =>
    numbers.map((number) => columnName.get(`${table}.${number}`) ?? '')

  const byId = new Map<number, Table>()
  for (const row of tableRows) {
    const uniques = row.uniques.map(({ columns }) => namesOf(row.id, columns))
    // Without a primary key this is -1, and `uniques[-1]` is undefined, which gives the empty key
    // below.
    const primary = row.uniques.findIndex((unique) => unique.primary)
    byId.set(row.id, {
      id: row.id,
      name: row.name,
      isView: row.isView,
      isPublic: row.isPublic,
      columns: new Map(row.columns.map((column) => [column.name, column])),
      primaryKey: uniques[primary] ?? [],
      uniques,
    })
  }

  // Columns pair up by position: `fromColumns` [2, 3] and `toColumns` [1, 4] join 2 with 1 and 3
  // with 4. A key is dropped if either table was not loaded.
  const foreignKeys = keyRows.flatMap((row): ForeignKey[] => {
    const from = byId.get(row.from)
    const to = byId.get(row.to)
    if (!from || !to) return []
    const targets = namesOf(row.to, row.toColumns)
    const columns = namesOf(row.from, row.fromColumns).map((name, index): [string, string] => [
      name,
      targets[index] ?? '',
    ])
    return [{ name: row.name, from, to, columns }]
  })

  const definitions = new Map(
    tableRows.flatMap(({ id, definition }) => (definition ? [[id, definition] as const] : [])),
  )
  const origins = originsOf(definitions, byId, columnName)
  // Names are unique within one schema, so keying by name alone works only because other schemas
  // are filtered out.
  const tables = new Map(
    [...byId.values()].flatMap((table) => (table.isPublic ? [[table.name, table] as const] : [])),
  )
  // `relationshipsOf` sets the primary keys of views on the same objects that `tables` holds, so
  // they show up there as well.
  return {
    tables,
    procedures: groupProcedures(procedureRows, byId),
    relationships: relationshipsOf([...byId.values()], foreignKeys, origins),
  }
}

const NO_TABLE: Omit<Table, 'name'> = {
  id: 0,
  isView: false,
  isPublic: false,
  columns: new Map(),
  primaryKey: [],
  uniques: [],
}

function groupProcedures(rows: ProcedureRow[], byId: Map<number, Table>): Map<string, Procedure[]> {
  const procedures = new Map<string, Procedure[]>()
  for (const { tableId, required, args, ...row } of rows) {
    const procedure = {
      ...row,
      result: byId.get(tableId) ?? { ...NO_TABLE, name: row.name },
      args: args.map((arg, index) => ({ ...arg, required: index < required })),
    }
    procedures.set(row.name, [...(procedures.get(row.name) ?? []), procedure])
  }
  return procedures
}
