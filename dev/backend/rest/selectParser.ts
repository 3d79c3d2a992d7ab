import { expectField, expectName, Scanner, takeName, takePath, type Field } from './scanner'

export type AggregateName = 'avg' | 'count' | 'max' | 'min' | 'sum'

export interface SelectedField {
  kind: 'field'
  alias?: string
  /** Missing for `count()` over rows. */
  field?: Field
  cast?: string
  aggregate?: { name: AggregateName; cast?: string }
}

export interface SelectedEmbed {
  kind: 'embed'
  alias?: string
  name: string
  hint?: string
  inner: boolean
  /** Whether its columns become columns of the parent. */
  spread: boolean
  items: SelectItem[]
}

export type SelectItem = { kind: 'all' } | SelectedField | SelectedEmbed

const COMMA = /\s*,\s*/y
const OPEN = /\(\s*/y
const CLOSE = /\s*\)\s*/y
const ALIAS = /((?:[\p{L}\p{N}_ $]|-(?!>))+|\s*"(?:[^"\\]|\\[^])*"\s*):(?!:)/uy
const CAST = /::\s*([\p{L}_][\p{L}\p{N}_ ]*(?:\[\])?)/uy
const AGGREGATE = /\.(avg|count|max|min|sum)\(\)/y
const LONE_COUNT = /count\(\)/y

/** `id,author:profiles!posts_author_id_fkey(username),...rel(a,b)` */
export function parseSelect(text: string): SelectItem[] {
  const scanner = new Scanner(text)
  const items = takeItems(scanner)
  scanner.expectEnd()
  return items
}

function takeItems(scanner: Scanner): SelectItem[] {
  const items: SelectItem[] = []
  const first = takeItem(scanner)
  if (!first) return items
  items.push(first)
  while (scanner.take(COMMA)) {
    items.push(takeItem(scanner) ?? scanner.fail('field name (* or [a..z0..9_$])'))
  }
  return items
}

function takeItem(scanner: Scanner): SelectItem | undefined {
  scanner.take(/\s+/y)
  if (scanner.take(/\.\.\./y)) {
    return takeEmbed(scanner, expectName(scanner), true) ?? scanner.fail('"("')
  }
  if (scanner.take(/\*/y)) return { kind: 'all' }
  const aliasText = scanner.take(ALIAS)?.[1]
  const alias = aliasText === undefined ? undefined : takeName(new Scanner(aliasText))
  if (scanner.take(LONE_COUNT)) {
    return { kind: 'field', alias, aggregate: { name: 'count', cast: takeCast(scanner) } }
  }
  const name = alias === undefined ? takeName(scanner) : expectName(scanner)
  if (name === undefined) return undefined
  const embed = takeEmbed(scanner, name, false)
  if (embed) return { ...embed, alias }
  return takeField(scanner, name, alias)
}

function takeField(scanner: Scanner, name: string, alias?: string): SelectedField {
  const field = { name, path: takePath(scanner) }
  const cast = takeCast(scanner)
  const aggregate = scanner.take(AGGREGATE)?.[1] as AggregateName | undefined
  if (!aggregate) return { kind: 'field', alias, field, cast }
  return {
    kind: 'field',
    alias,
    field,
    cast,
    aggregate: { name: aggregate, cast: takeCast(scanner) },
  }
}

/** Whether a select uses aggregates, also in its embedded resources. */
export const hasAggregates = (items: SelectItem[]): boolean =>
  items.some((item) =>
    item.kind === 'embed' ? hasAggregates(item.items) : item.kind === 'field' && item.aggregate,
  )

const takeCast = (scanner: Scanner): string | undefined => scanner.take(CAST)?.[1]?.trim()

function takeEmbed(scanner: Scanner, name: string, spread: boolean): SelectedEmbed | undefined {
  let inner = false
  let hint: string | undefined
  let marked = false
  while (scanner.take(/!/y)) {
    marked = true
    const mark = expectName(scanner)
    if (mark === 'inner') inner = true
    else if (mark !== 'left') hint = mark
  }
  if (!scanner.take(OPEN)) return marked ? scanner.fail('"("') : undefined
  const items = takeItems(scanner)
  scanner.expect(CLOSE, '"," or ")"')
  return { kind: 'embed', name, hint, inner, spread, items }
}

export interface OrderTerm {
  /** The embedded resource that the column belongs to, if not the sorted one itself. */
  embed?: string
  field: Field
  direction?: 'asc' | 'desc'
  nulls?: 'first' | 'last'
}

/** `created_at.desc.nullslast,id` or `author(name).asc` */
export function parseOrder(text: string): OrderTerm[] {
  const scanner = new Scanner(text)
  const terms: OrderTerm[] = []
  do terms.push(takeOrderTerm(scanner))
  while (scanner.take(COMMA))
  scanner.expectEnd()
  return terms
}

function takeOrderTerm(scanner: Scanner): OrderTerm {
  let field = expectField(scanner)
  let embed: string | undefined
  if (field.path.length === 0 && scanner.take(OPEN)) {
    embed = field.name
    field = expectField(scanner)
    scanner.expect(CLOSE, '")"')
  }
  const direction = scanner.take(/\.(asc|desc)/y)?.[1] as OrderTerm['direction']
  const nulls = scanner.take(/\.nulls(first|last)/y)?.[1] as OrderTerm['nulls']
  if (scanner.take(/\./y)) scanner.fail('asc, desc, nullsfirst or nullslast')
  return { embed, field, direction, nulls }
}

/** `a,"b c"` as in `columns` and `on_conflict`. */
export function parseNames(text: string): string[] {
  const scanner = new Scanner(text)
  const names: string[] = []
  do names.push(expectName(scanner))
  while (scanner.take(COMMA))
  scanner.expectEnd()
  return names
}
