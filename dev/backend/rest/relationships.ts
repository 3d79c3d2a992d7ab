import { type Table } from './schemaCache'
import { type ViewOrigins } from './viewOrigins'

export interface ForeignKey {
  name: string
  from: Table
  to: Table
  columns: ColumnPair[]
}

/** Two columns that are equal in joined rows. */
export type ColumnPair = [here: string, there: string]

type View = Table

interface Link {
  from: Table
  to: Table
  cardinality: 'many-to-one' | 'one-to-one' | 'one-to-many' | 'many-to-many'
}

/** A relationship through a foreign key of one of the two tables. */
interface KeyRelationship extends Link {
  kind: 'key'
  constraint: string
  columns: ColumnPair[]
  /** Whether the foreign key belongs to `from`. */
  holdsKey: boolean
}

/** A relationship through a third table whose primary key contains references to both. */
interface JunctionRelationship extends Link {
  kind: 'junction'
  junction: Table
  /** From the first table to the junction, and from the junction to the second. */
  toJunction: { constraint: string; columns: ColumnPair[] }
  fromJunction: { constraint: string; columns: ColumnPair[] }
}

export type Relationship = KeyRelationship | JunctionRelationship

const invert = (columns: ColumnPair[]) => columns.map(([here, there]): ColumnPair => [there, here])

export function relationshipsOf(
  tables: Table[],
  foreignKeys: ForeignKey[],
  origins: ViewOrigins,
): Map<string, Relationship[]> {
  const views = tables.filter((table) => table.isView && table.isPublic)
  for (const view of views) view.primaryKey = keyOfView(view, origins)

  const relationships = [
    ...foreignKeys.flatMap((key) => keyRelationships(key, views, origins)),
    ...junctionRelationships(foreignKeys, views, origins),
  ]
  const byTable = new Map<string, Relationship[]>()
  for (const relationship of relationships) {
    const { name } = relationship.from
    byTable.set(name, [...(byTable.get(name) ?? []), relationship])
  }
  return byTable
}

function keyRelationships(key: ForeignKey, views: View[], origins: ViewOrigins): KeyRelationship[] {
  const holding = key.columns.map(([name]) => name)
  const isUnique = key.from.uniques.some(
    (unique) => unique.length === holding.length && unique.every((name) => holding.includes(name)),
  )
  return tableAndViews(key.from, holding, views, origins).flatMap((from) =>
    tableAndViews(
      key.to,
      key.columns.map(([, name]) => name),
      views,
      origins,
    ).flatMap((to): KeyRelationship[] => {
      const columns = from.columns.map((name, at): ColumnPair => [name, to.columns[at] ?? ''])
      return [
        {
          kind: 'key',
          constraint: key.name,
          from: from.table,
          to: to.table,
          cardinality: isUnique ? 'one-to-one' : 'many-to-one',
          columns,
          holdsKey: true,
        },
        {
          kind: 'key',
          constraint: key.name,
          from: to.table,
          to: from.table,
          cardinality: isUnique ? 'one-to-one' : 'one-to-many',
          columns: invert(columns),
          holdsKey: false,
        },
      ]
    }),
  )
}

function junctionRelationships(
  foreignKeys: ForeignKey[],
  views: View[],
  origins: ViewOrigins,
): JunctionRelationship[] {
  const belongsToKey = ({ from, columns }: ForeignKey) =>
    columns.every(([name]) => from.primaryKey.includes(name))
  // The table that a key references and its views, with the columns that join them to the junction.
  const ends = (key: ForeignKey, names: string[]) =>
    tableAndViews(
      key.to,
      key.columns.map(([, name]) => name),
      views,
      origins,
    ).map(({ table, columns }) => ({
      table,
      columns: names.map((name, at): ColumnPair => [name, columns[at] ?? '']),
    }))
  const candidates = foreignKeys.filter(belongsToKey)
  return candidates.flatMap((first) =>
    candidates
      .filter((second) => second !== first && second.from === first.from)
      .flatMap((second) => {
        const holding = [...first.columns, ...second.columns].map(([name]) => name)
        // A view of the junction is used only if the junction itself is not in the schema `public`.
        const [junction] = tableAndViews(first.from, holding, views, origins)
        if (!junction) return []
        const border = first.columns.length
        return ends(first, junction.columns.slice(0, border)).flatMap((start) =>
          ends(second, junction.columns.slice(border)).map((end): JunctionRelationship => ({
            kind: 'junction',
            from: start.table,
            to: end.table,
            cardinality: 'many-to-many',
            junction: junction.table,
            toJunction: { constraint: first.name, columns: invert(start.columns) },
            fromJunction: { constraint: second.name, columns: end.columns },
          })),
        )
      }),
  )
}

/** The table, if it is public, and the views that show all of the given columns. */
function tableAndViews(
  table: Table,
  columns: string[],
  views: View[],
  origins: ViewOrigins,
): { table: Table; columns: string[] }[] {
  const shown = views.flatMap((view) => {
    const names = columns.map((column) => shownAs(view, table, column, origins))
    return names.every((name) => name !== undefined) ? [{ table: view, columns: names }] : []
  })
  return table.isPublic ? [{ table, columns }, ...shown] : shown
}

function shownAs(
  view: View,
  table: Table,
  column: string,
  origins: ViewOrigins,
): string | undefined {
  for (const [name, origin] of origins.get(view.id) ?? []) {
    if (origin.table === table && origin.column === column) return name
  }
  return undefined
}

/** The primary key of a view: that of the first table whose whole key the view shows. */
function keyOfView(view: View, origins: ViewOrigins): string[] {
  for (const { table } of origins.get(view.id)?.values() ?? []) {
    const names = table.primaryKey.map((column) => shownAs(view, table, column, origins))
    if (names.length > 0 && names.every((name) => name !== undefined)) return names
  }
  return []
}
