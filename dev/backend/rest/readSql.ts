import { restError } from './errors'
import { type Condition, type Filter } from './filterParser'
import { fieldSql, filterSql } from './filterSql'
import { notEmbedded, type Embed, type ReadNode } from './readPlan'
import { type Column } from './schemaCache'
import { type OrderTerm, type SelectedField } from './selectParser'
import { quoteName, typeName, type Parameters } from './sql'

/** One column of a result. An aggregate is applied where the rows are grouped. */
interface Output {
  name: string
  value: string
  aggregate?: (value: string) => string
  isJson?: boolean
}

const ROW = '"_row"'

/** Where the rows of the requested resource come from. */
export interface Source {
  from: string
  /** Whether the rows have been filtered already, like those that a write returns. */
  isFiltered?: boolean
}

interface Page {
  rows: string
  counted: string
  total: string
}

/** Builds `select` statements, with embedded resources as subqueries. */
export class ReadSql {
  constructor(private readonly parameters: Parameters) {}

  /** Returns three selects: for the rows of a page, for those of all pages, and for their count. */
  page(node: ReadNode, source: Source): Page {
    const tests = source.isFiltered ? this.innerTests(node) : this.tests(node)
    const outputs = this.outputs(node)
    const isGrouped = outputs.some(({ aggregate }) => aggregate)
    const counted = isGrouped
      ? this.body(outputs, source.from, tests)
      : body('1', source.from, tests)
    return {
      rows: this.body(outputs, source.from, tests) + this.orderAndLimit(node),
      counted,
      total: `select count(*) from (${counted}) as ${ROW}`,
    }
  }

  /** Like `page()`, for a procedure that returns single values instead of rows. */
  values(node: ReadNode, column: string, { from }: Source): Page {
    const counted = body(`${column} as "value"`, from, this.conditions(node))
    return {
      rows: counted + this.orderAndLimit(node),
      counted,
      total: `select count(*) from (${counted}) as ${ROW}`,
    }
  }

  /** The filters of the query string. */
  conditions(node: ReadNode): string[] {
    return node.scope.conditions.map((condition) => this.condition(node, condition))
  }

  private tests(node: ReadNode): string[] {
    return [...this.conditions(node), ...this.innerTests(node)]
  }

  private innerTests(node: ReadNode): string[] {
    return node.embeds.filter(({ item }) => item.inner).map((embed) => this.exists(node, embed))
  }

  private condition(node: ReadNode, condition: Condition): string {
    if (condition.kind === 'filter') {
      const embed = this.embedOfFilter(node, condition)
      if (embed) return this.embedCondition(node, embed, condition)
      return filterSql(this.parameters, node.table, node.alias, condition)
    }
    const parts = condition.conditions.map((part) => this.condition(node, part))
    return `${condition.negated ? 'not ' : ''}(${parts.join(` ${condition.join} `)})`
  }

  private embedOfFilter({ table, embeds }: ReadNode, { field }: Filter): Embed | undefined {
    if (field.path.length > 0 || table?.columns.has(field.name)) return undefined
    return embedNamed(embeds, field.name)
  }

  private embedCondition(node: ReadNode, embed: Embed, { field, negated, operation }: Filter) {
    if (operation.kind !== 'is' || !['null', 'not_null'].includes(operation.value)) {
      throw restError(400, 'PGRST120', `Bad operator on the '${field.name}' embedded resource`, {
        details: 'Only is null or not is null filters are allowed on embedded resources',
      })
    }
    const mustExist = negated === (operation.value === 'null')
    return `${mustExist ? '' : 'not '}${this.exists(node, embed)}`
  }

  private exists(parent: ReadNode, embed: Embed): string {
    return `exists (${this.related(parent, embed, '1')})`
  }

  /** Selects a value from those rows of an embedded resource that belong to the parent's row. */
  private related(parent: ReadNode, embed: Embed, value: string): string {
    const { from, joins } = joinOf(parent, embed)
    return body(value, from, [...joins, ...this.tests(embed)])
  }

  private outputs(node: ReadNode): Output[] {
    const isGrouped = node.items.some((item) => item.kind === 'field' && item.aggregate)
    return node.items.flatMap((item): Output[] => {
      if (item.kind === 'field') return [this.fieldOutput(node, item)]
      if (item.kind === 'all') {
        const isPlain = ![...(node.table?.columns.values() ?? [])].some(({ toJson }) => toJson)
        return isGrouped || !isPlain
          ? everyColumn(node)
          : [{ name: '*', value: `${quoteName(node.alias)}.*` }]
      }
      const embed = node.embeds.find((candidate) => candidate.item === item)
      if (!embed || embed.items.length === 0) return []
      if (embed.item.spread) return this.spreadOutputs(node, embed)
      const name = item.alias ?? item.name
      return [{ name, value: this.embedded(node, embed), isJson: true }]
    })
  }

  private fieldOutput(node: ReadNode, { alias, field, cast, aggregate }: SelectedField): Output {
    const value = field ? fieldSql(this.parameters, node.table, node.alias, field) : '*'
    const keys = field?.path.filter(({ key }) => typeof key === 'string').map(({ key }) => key)
    const name = alias ?? aggregate?.name ?? String(keys?.at(-1) ?? field?.name)
    const column = field?.path.length === 0 ? node.table?.columns.get(field.name) : undefined
    if (column && !cast && !aggregate) return { ...columnOutput(column, value), name }
    return {
      name,
      value: castTo(value, cast),
      aggregate: aggregate && ((inner) => castTo(`${aggregate.name}(${inner})`, aggregate.cast)),
    }
  }

  /** An embedded resource as one JSON value: an object, or an array of them. */
  private embedded(parent: ReadNode, embed: Embed): string {
    const { from, joins } = joinOf(parent, embed)
    const rows =
      this.body(this.outputs(embed), from, [...joins, ...this.tests(embed)]) +
      this.orderAndLimit(embed)
    return embed.toOne
      ? `(select row_to_json(${ROW}) from (${rows}) as ${ROW} limit 1)`
      : `(select coalesce(json_agg(${ROW}), '[]') from (${rows}) as ${ROW})`
  }

  /** The columns of an embedded resource as columns of its parent, as arrays if it has many rows. */
  private spreadOutputs(parent: ReadNode, embed: Embed): Output[] {
    const outputs = this.outputs(embed).flatMap((output) =>
      output.name === '*' ? everyColumn(embed) : [output],
    )
    return outputs.map(({ name, value, aggregate, isJson }) => {
      if (embed.toOne) {
        return { name, value: `(${this.related(parent, embed, value)} limit 1)`, aggregate, isJson }
      }
      if (aggregate) {
        throw restError(400, 'PGRST127', 'Feature not implemented', {
          details: 'Aggregates are not implemented for one-to-many or many-to-many spreads.',
        })
      }
      const rows = this.related(parent, embed, `${value} as "value"`) + this.orderAndLimit(embed)
      return {
        name,
        value: `(select coalesce(json_agg(${ROW}."value"), '[]') from (${rows}) as ${ROW})`,
        isJson: true,
      }
    })
  }

  private body(outputs: Output[], from: string, tests: string[]): string {
    const isGrouped = outputs.some(({ aggregate }) => aggregate)
    const columns = outputs.map(({ name, value, aggregate, isJson }) => {
      if (name === '*') return value
      // `group by` has to compare values: that works with `jsonb`, but not with `json`.
      const result = aggregate
        ? aggregate(value)
        : isGrouped && isJson
          ? `to_jsonb(${value})`
          : value
      return `${result} as ${quoteName(name)}`
    })
    const groups = outputs.flatMap(({ aggregate }, index) => (aggregate ? [] : [index + 1]))
    const grouping = isGrouped && groups.length > 0 ? ` group by ${groups.join(', ')}` : ''
    return body(columns.join(', '), from, tests) + grouping
  }

  private orderAndLimit(node: ReadNode): string {
    const { order, limit, offset } = node.scope
    const terms = order.map((term) => this.orderTerm(node, term))
    return [
      terms.length > 0 ? ` order by ${terms.join(', ')}` : '',
      limit === undefined ? '' : ` limit ${this.parameters.add(limit)}`,
      offset ? ` offset ${this.parameters.add(offset)}` : '',
    ].join('')
  }

  private orderTerm(node: ReadNode, { embed, field, direction, nulls }: OrderTerm): string {
    const value =
      embed === undefined
        ? fieldSql(this.parameters, node.table, node.alias, field)
        : this.relatedField(node, embed, field)
    return [value, direction, nulls && `nulls ${nulls}`].filter(Boolean).join(' ')
  }

  private relatedField(node: ReadNode, name: string, field: OrderTerm['field']): string {
    const embed = embedNamed(node.embeds, name)
    if (!embed) throw notEmbedded(name)
    if (!embed.toOne) {
      throw restError(400, 'PGRST118', `A related order on '${name}' is not possible`, {
        details: `'${node.table?.name ?? node.alias}' and '${name}' do not form a many-to-one or one-to-one relationship`,
      })
    }
    const value = fieldSql(this.parameters, embed.table, embed.alias, field)
    return `(${this.related(node, embed, value)} limit 1)`
  }
}

function embedNamed(embeds: Embed[], name: string): Embed | undefined {
  return (
    embeds.find(({ item }) => (item.alias ?? item.name) === name) ??
    embeds.find(({ item }) => item.name === name)
  )
}

const body = (columns: string, from: string, tests: string[]): string =>
  `select ${columns} from ${from}${tests.length > 0 ? ` where ${tests.join(' and ')}` : ''}`

const castTo = (value: string, type?: string): string =>
  type === undefined ? value : `cast(${value} as ${typeName(type)})`

const everyColumn = ({ table, alias }: ReadNode): Output[] =>
  [...(table?.columns.values() ?? [])].map((column) =>
    columnOutput(column, `${quoteName(alias)}.${quoteName(column.name)}`),
  )

const columnOutput = ({ name, toJson }: Column, value: string): Output =>
  toJson ? { name, value: `${toJson}(${value})`, isJson: true } : { name, value }

/** The tables of an embedded resource, and the conditions that join it to the parent's row. */
function joinOf(parent: ReadNode, embed: Embed): { from: string; joins: string[] } {
  const { relationship, table, alias } = embed
  const target = `"public".${quoteName(table.name)} as ${quoteName(alias)}`
  if (relationship.kind === 'computed') {
    const call = `"public".${quoteName(relationship.procedure)}(${quoteName(parent.alias)}.*)`
    return { from: `${call} as ${quoteName(alias)}`, joins: [] }
  }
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
