import type { Claims } from '../database'

import type { PublishedTable } from './publishedTables'

/** A condition on one column: SQL with `$2` in the place of the value. */
export interface RowFilter {
  sql: string
  value: string
  /** The SQL type that the value must fit. */
  type: string
}

const OPERATORS = { eq: '=', neq: '<>', lt: '<', lte: '<=', gt: '>', gte: '>=' } as const

const isOperator = (name: string): name is keyof typeof OPERATORS => Object.hasOwn(OPERATORS, name)

/**
 * Parses `column=operator.value`. Throws for an unknown operator, and for a column that doesn't
 * exist or that the caller may not read.
 */
export function parseFilter(text: string, table: PublishedTable, role: Claims['role']): RowFilter {
  const [, name, operator = '', value = ''] = /^([^=]+)=([a-z]+)\.(.*)$/s.exec(text) ?? []
  const column = table.columns.find((each) => each.name === name && each.readers.includes(role))
  if (!column) throw new Error(`Invalid filter "${text}"`)
  const { identifier, sqlType } = column
  if (operator === 'in') {
    const list = /^\((.*)\)$/s.exec(value)?.[1]
    if (list === undefined) throw new Error(`Invalid filter "${text}"`)
    const type = `${sqlType}[]`
    return { sql: `${identifier} = any ($2::text::${type})`, value: `{${list}}`, type }
  }
  if (!isOperator(operator)) throw new Error(`Invalid filter "${text}"`)
  const sql = `${identifier} ${OPERATORS[operator]} $2::text::${sqlType}`
  return { sql, value, type: sqlType }
}
