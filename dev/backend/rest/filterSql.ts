/*
 * Turns one parsed filter into a boolean SQL expression. The left side comes from the column or
 * from a path inside it, and the test that follows depends on the kind of operation. Values from
 * the request go into the shared `parameters`, so the returned text only works in a statement that
 * runs with that same object.
 */
import { type Comparison, type Filter, type Operation, type TextSearch } from './filterParser'
import { type Field } from './scanner'
import { type Column, type Table } from './schemaCache'
import { arrayLiteral, quoteName, type Parameters } from './sql'

const OPERATORS: Record<Comparison, string> = {
  eq: '=',
  neq: '<>',
  gt: '>',
  gte: '>=',
  lt: '<',
  lte: '<=',
  like: 'like',
  ilike: 'ilike',
  match: '~',
  imatch: '~*',
  isdistinct: 'is distinct from',
  cs: '@>',
  cd: '<@',
  ov: '&&',
  sl: '<<',
  sr: '>>',
  nxr: '&<',
  nxl: '&>',
  adj: '-|-',
}

const SEARCHES: Record<TextSearch, string> = {
  fts: 'to_tsquery',
  plfts: 'plainto_tsquery',
  phfts: 'phraseto_tsquery',
  wfts: 'websearch_to_tsquery',
}

/** A column of the aliased table, or a value inside it. */
export function fieldSql(
  parameters: Parameters,
  table: Table | undefined,
  alias: string,
  { name, path }: Field,
): string {
  const column = `${quoteName(alias)}.${quoteName(name)}`
  if (path.length === 0) return column
  const isJson = table?.columns.get(name)?.type === 'jsonb'
  // Postgres picks array elements by integer and object fields by text, so the type given to the
  // key decides which of the two a step does.
  const steps = path.map(({ arrow, key }) =>
    typeof key === 'number'
      ? arrow + parameters.typed(String(key), 'integer')
      : arrow + parameters.typed(key, 'text'),
  )
  // The arrows need JSON on their left, so a column not known to be `jsonb` is converted first.
  return `(${isJson ? column : `to_jsonb(${column})`}${steps.join('')})`
}

export function filterSql(
  parameters: Parameters,
  table: Table | undefined,
  alias: string,
  { field, negated, operation }: Filter,
): string {
  const column = fieldSql(parameters, table, alias, field)
  // A value inside a column does not have the column's type, so with a path neither `type` nor
  // `fromText` may apply.
  const origin = field.path.length === 0 ? table?.columns.get(field.name) : undefined
  const test = operationSql(parameters, column, origin, operation)
  // In Postgres `not` binds more loosely than the tests built here, so `not a = b` negates the
  // whole comparison without parentheses.
  return negated ? `not ${test}` : test
}

function operationSql(
  parameters: Parameters,
  column: string,
  { type, fromText }: Partial<Column> = {},
  operation: Operation,
): string {
  switch (operation.kind) {
    case 'in': {
      const list = parameters.add(arrayLiteral(operation.values))
      if (!fromText) return `${column} = any(${list})`
      return `${column} in (select ${fromText}("_value") from unnest(${list}::text[]) as "_value")`
    }
    case 'is':
      // Turns `not_null` into `not null`. This is a keyword and cannot be a parameter, so the
      // value must already be one of a fixed set.
      return `${column} is ${operation.value.replace('_', ' ')}`
    case 'search': {
      const language = operation.language
        ? `${parameters.typed(operation.language, 'regconfig')}, `
        : ''
      // `language` is added as a parameter once and its text is used on both sides, so document
      // and query are parsed by the same configuration.
      const document = !type || type === 'tsvector' ? column : `to_tsvector(${language}${column})`
      const query = `${SEARCHES[operation.operator]}(${language}${parameters.add(operation.value)})`
      return `${document} @@ ${query}`
    }
    case 'compare': {
      const { operator, quantifier } = operation
      // Clients may write `*` for `%`, which has to be escaped in URLs.
      const value = operator.endsWith('like')
        ? operation.value.replaceAll('*', '%')
        : operation.value
      // With a quantifier the value stands for a whole array, which `fromText` cannot convert as
      // it takes one value.
      const operand =
        fromText && !quantifier
          ? `${fromText}(${parameters.typed(value, 'text')})`
          : parameters.add(value)
      return `${column} ${OPERATORS[operator]} ${quantifier ? `${quantifier}(${operand})` : operand}`
    }
  }
}
