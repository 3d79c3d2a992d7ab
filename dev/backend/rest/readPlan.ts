import { restError } from './errors'
import { type ParsedQuery, type Scope } from './queryString'
import { type Relationship } from './relationships'
import { findRelationship } from './relationshipSearch'
import { type SchemaCache, type Table } from './schemaCache'
import { type SelectedEmbed, type SelectItem } from './selectParser'

/** One resource of a select with everything that the query string says about it. */
export interface ReadNode {
  table: Table
  /** The alias of the resource in the SQL statement. */
  alias: string
  items: SelectItem[]
  scope: Omit<Scope, 'path'>
  embeds: Embed[]
}

export interface Embed extends ReadNode {
  item: SelectedEmbed
  relationship: Relationship
  toOne: boolean
}

const NO_CONDITIONS: Omit<Scope, 'path'> = { conditions: [], order: [] }

/** Finds the relationship of each embedded resource, and assigns its filters, order and limit. */
export function planRead(
  schema: SchemaCache,
  table: Table,
  { select, scopes }: ParsedQuery,
): ReadNode {
  return planNode(schema, table, table.name, select, scopes, [table.name])
}

function planNode(
  schema: SchemaCache,
  table: Table,
  alias: string,
  items: SelectItem[],
  scopes: Scope[],
  aliases: string[],
): ReadNode {
  const selected = items.filter((item) => item.kind === 'embed')
  const names = selected.map(nameOf)
  const twice = names.find((name, place) => names.indexOf(name) < place)
  if (twice !== undefined) {
    throw restError(400, '42712', `table name "${table.name}_${twice}_1" specified more than once`)
  }
  const owners = new Map<Scope, SelectedEmbed>()
  for (const scope of scopes) {
    const [first] = scope.path
    if (first === undefined) continue
    const owner =
      selected.find((item) => nameOf(item) === first) ??
      selected.find((item) => item.name === first)
    if (!owner) throw notEmbedded(first)
    owners.set(scope, owner)
  }
  return {
    table,
    alias,
    items,
    scope: scopes.find(({ path }) => path.length === 0) ?? NO_CONDITIONS,
    embeds: selected.map((item) => {
      const relationship = findRelationship(schema, table, item)
      const { to, cardinality } = relationship
      const own = [...owners].flatMap(([scope, owner]) =>
        owner === item ? [{ ...scope, path: scope.path.slice(1) }] : [],
      )
      const inner = freeAlias(to.name, aliases)
      const node = planNode(schema, to, inner, item.items, own, [...aliases, inner])
      const toOne = cardinality === 'many-to-one' || cardinality === 'one-to-one'
      return { ...node, item, relationship, toOne }
    }),
  }
}

/** The key of an embedded resource in its parent's row. */
const nameOf = ({ alias, name }: SelectedEmbed): string => alias ?? name

function freeAlias(name: string, taken: string[]): string {
  let number = taken.length
  while (taken.includes(`${name}_${number}`)) number++
  return `${name}_${number}`
}

export const notEmbedded = (name: string) =>
  restError(400, 'PGRST108', `'${name}' is not an embedded resource in this request`, {
    hint: `Verify that '${name}' is included in the 'select' query parameter.`,
  })
