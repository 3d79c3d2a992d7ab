/*
 * Asks Postgres' catalog for the tables of one publication and returns each with what the realtime
 * code needs to build SQL for it and to decide who may read its columns. Postgres assembles every
 * table as a single JSON object, so the rows need no further mapping. Names are quoted by the
 * database and can be put into queries as they are.
 */
import type { Claims, Queries } from '../database'

export interface Column {
  name: string
  /** The name quoted for SQL. */
  identifier: string
  /** The type's name in Postgres' catalog, such as `int4`. The client converts values by it. */
  type: string
  /**
   * The type with its modifiers, such as `character varying(20)`, in a form that a cast accepts.
   */
  sqlType: string
  /**
   * True for columns of the primary key. In a table without one it is false throughout.
   */
  isKey: boolean
  /**
   * Those of the three API roles that hold the `select` privilege on this column. Row policies
   * play no part here.
   */
  readers: Claims['role'][]
}

export interface PublishedTable {
  schema: string
  name: string
  /** Schema and name quoted for SQL. */
  relation: string
  columns: Column[]
}

export async function publishedTables(tx: Queries): Promise<PublishedTable[]> {
  const { rows } = await tx.query<{ table: PublishedTable }>(`
    select jsonb_build_object(
             'schema', p.schemaname,
             'name', p.tablename,
             'relation', format('%I.%I', p.schemaname, p.tablename),
             'columns', jsonb_agg(jsonb_build_object(
               'name', a.attname,
               'identifier', quote_ident(a.attname),
               'type', t.typname,
               'sqlType', format_type(a.atttypid, a.atttypmod),
               'isKey', exists (
                 select from pg_index i
                  where i.indrelid = c.oid and i.indisprimary and a.attnum = any (i.indkey)
               ),
               'readers', (
                 select coalesce(jsonb_agg(role), '[]')
                   from unnest(array['anon', 'authenticated', 'service_role']) role
                  where has_column_privilege(role, c.oid, a.attnum, 'select')
               )
             ) order by a.attnum)
           ) as table
      from pg_publication_tables p
      join pg_class c on c.oid = format('%I.%I', p.schemaname, p.tablename)::regclass
      join pg_attribute a on a.attrelid = c.oid and a.attnum > 0 and not a.attisdropped
      join pg_type t on t.oid = a.atttypid
     where p.pubname = 'supabase_realtime'
     group by p.schemaname, p.tablename`)
  return rows.map((row) => row.table)
}
