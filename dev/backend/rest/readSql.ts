import { restError, unsupported } from './errors'
import { type Condition, type Operation } from './filterParser'
import { notEmbedded, type Embed, type ReadNode } from './readPlan'
import { MAX_ROWS } from './requests'
import { type Field } from './scanner'
import { type OrderTerm } from './selectParser'
import { arrayLiteral, quoteName, type Parameters } from './sql'
import { type Statement } from './statement'

const ROW = '"_row"'

/** Builds `select` statements, with embedded resources as subqueries. */
export class ReadSql {
  constructor(private readonly parameters: Parameters) {}

  /** One page of the requested resource, and on request the number of rows on all pages. */
  page(node: ReadNode, from: string, isCounted: boolean): Statement {
    const tests = this.tests(node)
    const limit = Math.min(node.scope.limit ?? MAX_ROWS, MAX_ROWS)
    const limited = { ...node, scope: { ...node.scope, limit } }
    return {
      rows: select(this.columns(node), from, tests) + this.orderAndLimit(limited),
      total: isCounted ? select('count(*)', from, tests) : undefined,
      offset: node.scope.offset,
    }
  }

  /** The rows that a write returns as `source`. They have been filtered already. */
  writtenRows(node: ReadNode): string {
    const from = `source as ${quoteName(node.alias)}`
    return select(this.columns(node), from, this.innerTests(node)) + this.order(node)
  }

  /** The filters of the query string. */
  conditions(node: ReadNode): string[] {
    return node.scope.conditions.map((condition) => this.condition(node, condition))
  }

  private tests(node: ReadNode): string[] {
    return [...this.conditions(node), ...this.innerTests(node)]
  }

  private innerTests(node: ReadNode): string[] {
    return node.embeds
      .filter(({ item }) => item.inner)
      .map((embed) => `exists (${this.related(node, embed, '1')})`)
  }

  private condition(node: ReadNode, condition: Condition): string {
    const not = condition.negated ? 'not ' : ''
    if (condition.kind === 'filter') {
      const { field, operation } = condition
      const isEmbed = node.embeds.some(({ item }) => (item.alias ?? item.name) === field.name)
      if (isEmbed && !node.table.columns.has(field.name)) {
        throw unsupported('filters by whether there are related rows')
      }
      return `${not}${this.field(node, field)} ${this.operation(operation)}`
    }
    const parts = condition.conditions.map((part) => this.condition(node, part))
    return `${not}(${parts.join(` ${condition.join} `)})`
  }

  private operation(operation: Operation): string {
    switch (operation.kind) {
      case 'in':
        return `= any(${this.parameters.add(arrayLiteral(operation.values))})`
      case 'is':
        return `is ${operation.value}`
      case 'compare': {
        const { operator, value } = operation
        // Clients may write `*` for `%`, which has to be escaped in URLs.
        const operand = operator.endsWith('like') ? value.replaceAll('*', '%') : value
        return `${operator} ${this.parameters.add(operand)}`
      }
    }
  }

  /** A column, or a value inside it. */
  private field({ table, alias }: ReadNode, { name, path }: Field): string {
    const column = `${quoteName(alias)}.${quoteName(name)}`
    if (path.length === 0) return column
    const isJson = table.columns.get(name)?.type === 'jsonb'
    const steps = path.map(
      ({ arrow, key }) =>
        arrow + this.parameters.typed(String(key), typeof key === 'number' ? 'integer' : 'text'),
    )
    return `(${isJson ? column : `to_jsonb(${column})`}${steps.join('')})`
  }

  /** Selects columns of those rows of an embedded resource that belong to the parent's row. */
  private related(parent: ReadNode, embed: Embed, columns: string): string {
    const { from, joins } = joinOf(parent, embed)
    return select(columns, from, [...joins, ...this.tests(embed)])
  }

  private columns(node: ReadNode): string {
    const columns = node.items.flatMap((item) => {
      if (item.kind === 'all') return [`${quoteName(node.alias)}.*`]
      if (item.kind === 'field') {
        const { alias, field, cast } = item
        const stored = this.field(node, field)
        const value = cast ? `cast(${stored} as ${cast})` : stored
        const key = field.path.findLast((step) => typeof step.key === 'string')?.key
        return [`${value} as ${quoteName(alias ?? String(key ?? field.name))}`]
      }
      const embed = node.embeds.find((candidate) => candidate.item === item)
      if (!embed || embed.items.length === 0) return []
      return [`${this.embedded(node, embed)} as ${quoteName(item.alias ?? item.name)}`]
    })
    return columns.join(', ')
  }

  /** An embedded resource as one JSON value: an object, or an array of them. */
  private embedded(parent: ReadNode, embed: Embed): string {
    const rows = this.related(parent, embed, this.columns(embed)) + this.orderAndLimit(embed)
    return embed.toOne
      ? `(select row_to_json(${ROW}) from (${rows}) as ${ROW} limit 1)`
      : `(select coalesce(json_agg(${ROW}), '[]') from (${rows}) as ${ROW})`
  }

  private orderAndLimit(node: ReadNode): string {
    const { limit, offset } = node.scope
    return [
      this.order(node),
      limit === undefined ? '' : ` limit ${this.parameters.add(limit)}`,
      offset === undefined ? '' : ` offset ${this.parameters.add(offset)}`,
    ].join('')
  }

  private order(node: ReadNode): string {
    const terms = node.scope.order.map((term) => this.orderTerm(node, term))
    return terms.length > 0 ? ` order by ${terms.join(', ')}` : ''
  }

  private orderTerm(node: ReadNode, { embed, field, direction, nulls }: OrderTerm): string {
    const value =
      embed === undefined ? this.field(node, field) : this.relatedField(node, embed, field)
    return [value, direction, nulls && `nulls ${nulls}`].filter(Boolean).join(' ')
  }

  private relatedField(node: ReadNode, name: string, field: Field): string {
    const embed =
      node.embeds.find(({ item }) => (item.alias ?? item.name) === name) ??
      node.embeds.find(({ item }) => item.name === name)
    if (!embed) throw notEmbedded(name)
    if (!embed.toOne) {
      throw restError(400, 'PGRST118', `A related order on '${name}' is not possible`, {
        details: `'${node.table.name}' and '${name}' do not form a many-to-one or one-to-one relationship`,
      })
    }
    return `(${this.related(node, embed, this.field(embed, field))} limit 1)`
  }
}

export const select = (columns: string, from: string, tests: string[]): string =>
  `select ${columns} from ${from}${tests.length > 0 ? ` where ${tests.join(' and ')}` : ''}`

/** The tables of an embedded resource, and the conditions that join it to the parent's row. */
function joinOf(parent: ReadNode, embed: Embed): { from: string; joins: string[] } {
  const { relationship, table, alias } = embed
  const target = `"public".${quoteName(table.name)} as ${quoteName(alias)}`
  if (relationship.kind === 'key') {
    return { from: target, joins: equalities(parent.alias, alias, relationship.columns) }
  }
  const between = `${alias}_link`
  const { junction, toJunction, fromJunction } = relationship
  return {
    from: `${target}, "public".${quoteName(junction.name)} as ${quoteName(between)}`,
    joins: [
      ...equalities(parent.alias, between, toJunction.columns),
      ...equalities(between, alias, fromJunction.columns),
    ],
  }
}

const equalities = (left: string, right: string, columns: [string, string][]): string[] =>
  columns.map(
    ([here, there]) =>
      `${quoteName(left)}.${quoteName(here)} = ${quoteName(right)}.${quoteName(there)}`,
  )
