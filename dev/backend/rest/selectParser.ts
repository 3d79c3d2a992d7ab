/*
 * Parses the small languages of the query string for selected columns, sort orders and name lists
 * into plain objects. Each exported parser runs a `Scanner` over its text and demands that nothing
 * is left at the end. Selections nest: `takeItems` and `takeItem` call each other through
 * `takeEmbed` for each pair of parentheses. Names are not checked against the schema here.
 */
import { restError, unsupported } from './errors'
import { expectField, expectName, Scanner, takeName, takePath, type Field } from './scanner'

interface SelectedField {
  kind: 'field'
  alias?: string
  field: Field
  cast?: string
}

export interface SelectedEmbed {
  kind: 'embed'
  alias?: string
  name: string
  hint?: string
  inner: boolean
  items: SelectItem[]
}

export type SelectItem = { kind: 'all' } | SelectedField | SelectedEmbed

/**
 * These patterns are sticky because `Scanner` sets `lastIndex` and expects a match exactly there.
 */
const COMMA = /\s*,\s*/y
const OPEN = /\(\s*/y
const CLOSE = /\s*\)\s*/y
/**
 * The final lookahead keeps `id::text` from being read as the alias `id`; `-(?!>)` allows hyphens
 * in names but leaves the arrows of JSON paths alone.
 */
const ALIAS = /((?:[\p{L}\p{N}_ $]|-(?!>))+|\s*"(?:[^"\\]|\\[^])*"\s*):(?!:)/uy
// Within `cast()`, mere words can't become anything but a type.
const CAST = /::([\w ]+(?:\[\])?)/y
const AGGREGATE = /(?:count|\.(?:avg|count|max|min|sum))\(\)/y

/** `id,author:profiles!posts_author_id_fkey(username)` */
export function parseSelect(text: string): SelectItem[] {
  const scanner = new Scanner(text)
  const items = takeItems(scanner)
  scanner.expectEnd()
  return items
}

function takeItems(scanner: Scanner): SelectItem[] {
  const items: SelectItem[] = []
  // Only the first item may be missing, so an empty text or `author()` gives an empty list, while
  // `id,` fails after the comma.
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
  if (scanner.take(/\.\.\./y)) throw unsupported('spread columns')
  if (scanner.take(/\*/y)) return { kind: 'all' }
  const aliasText = scanner.take(ALIAS)?.[1]
  // The matched text still has its quotes and escapes, so `takeName` reads it again on its own.
  const alias = aliasText === undefined ? undefined : takeName(new Scanner(aliasText))
  // Has to come before the name, or `count()` would pass as an embed called `count` without items.
  refuseAggregate(scanner)
  const name = alias === undefined ? takeName(scanner) : expectName(scanner)
  if (name === undefined) return undefined
  // Without `!` or `(` this consumes nothing, so `takeField` can go on right after the name.
  const embed = takeEmbed(scanner, name)
  if (embed) return { ...embed, alias }
  return takeField(scanner, name, alias)
}

function takeField(scanner: Scanner, name: string, alias?: string): SelectedField {
  const field = { name, path: takePath(scanner) }
  const cast = scanner.take(CAST)?.[1]
  // Catches the forms after a column, such as `amount.sum()` or `amount::int.sum()`.
  refuseAggregate(scanner)
  return { kind: 'field', alias, field, cast }
}

/** Hosted projects refuse aggregates by default. */
function refuseAggregate(scanner: Scanner): void {
  if (!scanner.take(AGGREGATE)) return
  throw restError(400, 'PGRST123', 'Use of aggregate functions is not allowed')
}

function takeEmbed(scanner: Scanner, name: string): SelectedEmbed | undefined {
  let inner = false
  let hint: string | undefined
  let marked = false
  // `profiles!posts_author_id_fkey!inner(username)` sets both the hint and `inner`. `left` is the
  // default and changes nothing; of several hints the last one counts.
  while (scanner.take(/!/y)) {
    marked = true
    const mark = expectName(scanner)
    if (mark === 'inner') inner = true
    else if (mark !== 'left') hint = mark
  }
  if (!scanner.take(OPEN)) return marked ? scanner.fail('"("') : undefined
  const items = takeItems(scanner)
  scanner.expect(CLOSE, '"," or ")"')
  return { kind: 'embed', name, hint, inner, items }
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
  // `author(name)` is first read as the field `author`, which then becomes the embed. A field with
  // a JSON path can't be one.
  if (field.path.length === 0 && scanner.take(OPEN)) {
    embed = field.name
    field = expectField(scanner)
    scanner.expect(CLOSE, '")"')
  }
  const direction = scanner.take(/\.(asc|desc)/y)?.[1] as OrderTerm['direction']
  const nulls = scanner.take(/\.nulls(first|last)/y)?.[1] as OrderTerm['nulls']
  // Both suffixes are optional but their order is fixed: `id.nullslast` works, while
  // `id.nullslast.desc` leaves a dot and fails here.
  if (scanner.take(/\./y)) scanner.fail('asc, desc, nullsfirst or nullslast')
  return { embed, field, direction, nulls }
}

/** `a,"b c"` as in `columns` and `on_conflict`. */
export function parseNames(text: string): string[] {
  const scanner = new Scanner(text)
  const names: string[] = []
  // At least one name is required, so an empty text fails; duplicates are kept.
  do names.push(expectName(scanner))
  while (scanner.take(COMMA))
  scanner.expectEnd()
  return names
}
