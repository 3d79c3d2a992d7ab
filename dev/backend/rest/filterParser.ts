/*
 * Parses the filters of REST requests into conditions, without building SQL or checking columns. A
 * filter arrives either as the value for one column, such as `not.in.(a,b)`, or inside a
 * parenthesised list that can nest. Both ways end in `takeOperation`, which is given a function
 * for reading the compared value, since commas and parentheses end that value only inside a list.
 * The steps share one `Scanner` that moves through the text, so they must run in the order of the
 * syntax.
 */
import { unsupported } from './errors'
import { expectField, Scanner, unescape, type Field } from './scanner'

/** The operators that compare a column with one value, in requests and in SQL. */
const COMPARISONS = new Map([
  ['eq', '='],
  ['neq', '<>'],
  ['gt', '>'],
  ['gte', '>='],
  ['lt', '<'],
  ['lte', '<='],
  ['like', 'like'],
  ['ilike', 'ilike'],
  ['cs', '@>'],
  ['cd', '<@'],
  ['ov', '&&'],
])

export type Operation =
  | { kind: 'compare'; operator: string; value: string }
  | { kind: 'in'; values: string[] }
  | { kind: 'is'; value: string }

interface Filter {
  kind: 'filter'
  field: Field
  negated: boolean
  operation: Operation
}

interface LogicTree {
  kind: 'tree'
  join: 'and' | 'or'
  negated: boolean
  conditions: Condition[]
}

export type Condition = Filter | LogicTree

/**
 * The optional part in parentheses lets a name such as `fts(english)` be read whole, so that the
 * refusal can name it.
 */
const OPERATOR = /([a-z]+(?:\(\w+\))?)\./y
const NOT = /not\./y
const TRUTH = /null|true|false/y
const LIST_OPEN = /\s*\(\s*/y
const LIST_CLOSE = /\s*\)\s*/y
const COMMA = /\s*,\s*/y
/**
 * The closing quote must be followed by a comma or parenthesis; otherwise the text is read as a
 * plain value, quotes included.
 */
const QUOTED_VALUE = /"((?:[^"\\]|\\[^])*)"(?=\s*[,)])/y
const PLAIN_VALUE = /[^,)]*/y
/**
 * Keeps the commas of an array such as `{1,2}` from ending the value.
 */
const ARRAY_VALUE = /\{[^{}]*\}(?=\s*[,)])/y
/**
 * The parenthesis must follow directly, so in `and.eq.1` the word is read as a column.
 */
const TREE = /(not\.)?(and|or)(?=\()/y

/** `gte.10`, `not.in.(a,b)`: the value part of a filter in the query string. */
export function parseOperation(text: string): Pick<Filter, 'negated' | 'operation'> {
  const scanner = new Scanner(text)
  // Takes everything that is left, so `eq.a,b` compares with `a,b`.
  const result = takeOperation(scanner, () => scanner.takeRest())
  scanner.expectEnd()
  return result
}

/** `(a.eq.1,and(b.gt.2,b.lt.9))`: the value of `and` and `or`. */
export function parseConditions(text: string): Condition[] {
  const scanner = new Scanner(text)
  const conditions = takeConditions(scanner)
  scanner.expectEnd()
  return conditions
}

function takeConditions(scanner: Scanner): Condition[] {
  scanner.expect(LIST_OPEN, '"("')
  const conditions: Condition[] = []
  do conditions.push(takeCondition(scanner))
  while (scanner.take(COMMA))
  scanner.expect(LIST_CLOSE, '"," or ")"')
  return conditions
}

function takeCondition(scanner: Scanner): Condition {
  const tree = scanner.take(TREE)
  if (tree) {
    return {
      kind: 'tree',
      negated: tree[1] !== undefined,
      join: tree[2] as LogicTree['join'],
      conditions: takeConditions(scanner),
    }
  }
  const field = expectField(scanner)
  scanner.expect(/\./y, '"."')
  return { kind: 'filter', field, ...takeOperation(scanner, () => takeListedValue(scanner)) }
}

function takeOperation(
  scanner: Scanner,
  takeValue: () => string,
): Pick<Filter, 'negated' | 'operation'> {
  const negated = scanner.take(NOT) !== undefined
  const [, name = ''] = scanner.expect(OPERATOR, 'operator (eq, gt, ...)')
  if (name === 'in') return { negated, operation: { kind: 'in', values: takeList(scanner) } }
  if (name === 'is') {
    const [value] = scanner.expect(TRUTH, 'null, true or false')
    return { negated, operation: { kind: 'is', value } }
  }
  const operator = COMPARISONS.get(name)
  if (!operator) throw unsupported(`the filter operator ${name}`)
  return { negated, operation: { kind: 'compare', operator, value: takeValue() } }
}

function takeList(scanner: Scanner): string[] {
  scanner.expect(LIST_OPEN, '"("')
  const values: string[] = []
  // `in.()` gives no values, whereas `takeConditions` reads at least one condition.
  if (scanner.take(LIST_CLOSE)) return values
  do values.push(takeElement(scanner))
  while (scanner.take(COMMA))
  scanner.expect(LIST_CLOSE, '"," or ")"')
  return values
}

function takeElement(scanner: Scanner): string {
  const quoted = scanner.take(QUOTED_VALUE)
  // An element can be empty: `(a,)` gives `a` and an empty string.
  return quoted ? unescape(quoted[1] ?? '') : (scanner.take(PLAIN_VALUE)?.[0] ?? '')
}

const takeListedValue = (scanner: Scanner): string =>
  scanner.take(ARRAY_VALUE)?.[0] ?? takeElement(scanner)
