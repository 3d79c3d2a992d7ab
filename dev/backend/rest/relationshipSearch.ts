import { restError } from './errors'
import { type ColumnPair, type Relationship } from './relationships'
import { type SchemaCache, type Table } from './schemaCache'
import { type SelectedEmbed } from './selectParser'

/** Finds the relationship that an embedded resource names. Throws unless there is exactly one. */
export function findRelationship(
  schema: SchemaCache,
  from: Table,
  embed: Pick<SelectedEmbed, 'name' | 'hint'>,
): Relationship {
  const all = schema.relationships.get(from.name) ?? []
  const found = all.filter((relationship) => isMeant(relationship, embed))
  const [only, another] = found
  if (!only) throw notFound(from, embed)
  if (another) throw ambiguous(from, embed.name, found)
  return only
}

function isMeant(
  relationship: Relationship,
  { name, hint }: Pick<SelectedEmbed, 'name' | 'hint'>,
): boolean {
  const toItself = relationship.from === relationship.to
  if (relationship.kind === 'junction') {
    return relationship.to.name === name && (!hint || isHinted(relationship, hint))
  }
  if (relationship.to.name === name) {
    // If a table references itself, its name selects the rows that refer to this row. The row that
    // this row refers to is selected by the column of the foreign key.
    if (toItself && relationship.holdsKey) return false
    return !hint || isHinted(relationship, hint)
  }
  // The name or column of a foreign key selects the table at its other end, never a view.
  if (hint || relationship.to.isView) return false
  if (relationship.constraint === name) return !toItself
  return relationship.holdsKey && isSingle(relationship.columns, ([here]) => here === name)
}

function isHinted(relationship: Relationship, hint: string): boolean {
  if (relationship.kind === 'junction') {
    return [
      relationship.junction.name,
      relationship.toJunction.constraint,
      relationship.fromJunction.constraint,
    ].includes(hint)
  }
  return (
    relationship.constraint === hint ||
    isSingle(relationship.columns, ([here, there]) => here === hint || there === hint)
  )
}

const isSingle = (columns: ColumnPair[], test: (pair: ColumnPair) => boolean): boolean =>
  columns.length === 1 && columns.every(test)

function notFound(from: Table, { name, hint }: Pick<SelectedEmbed, 'name' | 'hint'>) {
  const using = hint ? ` using the hint '${hint}'` : ''
  return restError(
    400,
    'PGRST200',
    `Could not find a relationship between '${from.name}' and '${name}' in the schema cache`,
    {
      details:
        `Searched for a foreign key relationship between '${from.name}' and '${name}'${using} ` +
        `in the schema 'public', but no matches were found.`,
    },
  )
}

function ambiguous(from: Table, name: string, found: Relationship[]) {
  const choices = found.map((relationship) => `'${name}!${hintFor(relationship)}'`).join(', ')
  return restError(
    300,
    'PGRST201',
    `Could not embed because more than one relationship was found for '${from.name}' and '${name}'`,
    {
      hint:
        `Try changing '${name}' to one of the following: ${choices}. ` +
        `Find the desired relationship in the 'details' key.`,
      details: found.map((relationship) => ({
        cardinality: relationship.cardinality,
        embedding: `${from.name} with ${relationship.to.name}`,
        relationship: describe(relationship),
      })),
    },
  )
}

const hintFor = (relationship: Relationship): string =>
  relationship.kind === 'key' ? relationship.constraint : relationship.junction.name

function describe(relationship: Relationship): string {
  const here = (columns: ColumnPair[]) => columns.map(([name]) => name).join(', ')
  const there = (columns: ColumnPair[]) => columns.map(([, name]) => name).join(', ')
  if (relationship.kind === 'key') {
    const { constraint, from, to, columns } = relationship
    return `${constraint} using ${from.name}(${here(columns)}) and ${to.name}(${there(columns)})`
  }
  const { junction, toJunction, fromJunction } = relationship
  return (
    `${junction.name} using ${toJunction.constraint}(${there(toJunction.columns)}) ` +
    `and ${fromJunction.constraint}(${here(fromJunction.columns)})`
  )
}
