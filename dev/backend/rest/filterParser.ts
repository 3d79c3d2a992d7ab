import { expectField, Scanner, unescape, type Field } from './scanner'

// All filter operators of PostgREST, except `in` and `is`.
const QUANTIFIABLE = ['eq', 'gt', 'gte', 'lt', 'lte', 'like', 'ilike', 'match', 'imatch'] as const
const COMPARISONS = [
  ...QUANTIFIABLE,
  'neq',
  'isdistinct',
  'cs',
  'cd',
  'ov',
  'sl',
  'sr',
  'nxr',
  'nxl',
  'adj',
] as const
const TEXT_SEARCHES = ['fts', 'plfts', 'phfts', 'wfts'] as const

export type Comparison = (typeof COMPARISONS)[number]
export type TextSearch = (typeof TEXT_SEARCHES)[number]
export type Truth = 'null' | 'not_null' | 'true' | 'false' | 'unknown'

export type Operation =
  | { kind: 'compare'; operator: Comparison; quantifier?: 'any' | 'all'; value: string }
  | { kind: 'search'; operator: TextSearch; language?: string; value: string }
  | { kind: 'in'; values: string[] }
  | { kind: 'is'; value: Truth }

export interface Filter {
  kind: 'filter'
  field: Field
  negated: boolean
  operation: Operation
}

export interface LogicTree {
  kind: 'tree'
  join: 'and' | 'or'
  negated: boolean
  conditions: Condition[]
}

export type Condition = Filter | LogicTree

const OPERATOR_NAMES = [...COMPARISONS, ...TEXT_SEARCHES, 'in', 'is'].join('|')
const OPERATOR = new RegExp(`(${OPERATOR_NAMES})(?:\\(([^)]*)\\))?\\.`, 'y')
const FILTER_START = new RegExp(`^(?:not\\.|(?:${OPERATOR_NAMES})(?:\\([^)]*\\))?\\.)`)
const NOT = /not\./y
const TRUTH = /not_null|null|true|false|unknown/iy
const LIST_OPEN = /\s*\(\s*/y
const LIST_CLOSE = /\s*\)\s*/y
const COMMA = /\s*,\s*/y
const QUOTED_VALUE = /"((?:[^"\\]|\\[^])*)"(?=\s*[,)])/y
const PLAIN_VALUE = /[^,)]*/y
const ARRAY_VALUE = /\{[^{}]*\}(?=\s*[,)])/y
const TREE = /(not\.)?(and|or)(?=\()/y

const includes = <T extends string>(list: readonly T[], text: string): text is T =>
  (list as readonly string[]).includes(text)

/** Whether a value begins with an operator: if not, it is an argument of a procedure. */
export const looksLikeFilter = (value: string): boolean => FILTER_START.test(value)

/** `gte.10`, `not.in.(a,b)`: the value part of a filter in the query string. */
export function parseOperation(text: string): Pick<Filter, 'negated' | 'operation'> {
  const scanner = new Scanner(text)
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
  const found = scanner.expect(OPERATOR, `${negated ? '' : '"not" or '}operator (eq, gt, ...)`)
  const [, name = '', option] = found
  return { negated, operation: takeOperands(scanner, name, option, takeValue) }
}

function takeOperands(
  scanner: Scanner,
  name: string,
  option: string | undefined,
  takeValue: () => string,
): Operation {
  if (includes(TEXT_SEARCHES, name)) {
    return { kind: 'search', operator: name, language: option, value: takeValue() }
  }
  if (includes(COMPARISONS, name)) {
    if (option === undefined) return { kind: 'compare', operator: name, value: takeValue() }
    if (includes(QUANTIFIABLE, name) && (option === 'any' || option === 'all')) {
      return { kind: 'compare', operator: name, quantifier: option, value: takeValue() }
    }
  }
  if (option === undefined && name === 'in') return { kind: 'in', values: takeList(scanner) }
  if (option === undefined && name === 'is') {
    const truth = scanner.expect(TRUTH, 'null, not_null, true, false or unknown')
    return { kind: 'is', value: truth[0].toLowerCase() as Truth }
  }
  return scanner.fail('operator (eq, gt, ...)')
}

function takeList(scanner: Scanner): string[] {
  scanner.expect(LIST_OPEN, '"("')
  const values: string[] = []
  if (scanner.take(LIST_CLOSE)) return values
  do values.push(takeElement(scanner))
  while (scanner.take(COMMA))
  scanner.expect(LIST_CLOSE, '"," or ")"')
  return values
}

function takeElement(scanner: Scanner): string {
  const quoted = scanner.take(QUOTED_VALUE)
  return quoted ? unescape(quoted[1] ?? '') : (scanner.take(PLAIN_VALUE)?.[0] ?? '')
}

const takeListedValue = (scanner: Scanner): string =>
  scanner.take(ARRAY_VALUE)?.[0] ?? takeElement(scanner)
