import { restError } from './errors'
import { parseConditions, parseOperation, type Condition } from './filterParser'
import { expectField, ParseFailure, Scanner, unescape } from './scanner'
import {
  parseNames,
  parseOrder,
  parseSelect,
  type OrderTerm,
  type SelectItem,
} from './selectParser'

/** Filters, order and page of one resource: the requested one or one embedded in it. */
export interface Scope {
  /** The names of the embedded resources that lead to this one; empty for the requested one. */
  path: string[]
  conditions: Condition[]
  order: OrderTerm[]
  limit?: number
  offset?: number
}

export interface ParsedQuery {
  select: SelectItem[]
  scopes: Scope[]
  columns?: string[]
  onConflict?: string[]
}

const SEGMENT = /(?:"(?:[^"\\]|\\[^])*"|[^."])+/g

export function parseQuery(query: URLSearchParams): ParsedQuery {
  const parsed: ParsedQuery = { select: [{ kind: 'all' }], scopes: [] }
  const seen = new Set<string>()
  for (const [key, value] of query) {
    const isRepeated = seen.has(key)
    seen.add(key)
    if (key === 'select') {
      if (!isRepeated) parsed.select = read('select parameter', value, parseSelect)
    } else if (key === 'columns') {
      if (value) parsed.columns = read('columns parameter', value, parseNames)
    } else if (key === 'on_conflict') {
      if (value) parsed.onConflict = read('on_conflict parameter', value, parseNames)
    } else {
      const segments = key.match(SEGMENT) ?? []
      if (!readScoped(parsed, segments, value)) readFilter(parsed, key, segments, value)
    }
  }
  return parsed
}

/** Reads an order, limit, offset or logic tree. Returns false if the parameter is none of them. */
function readScoped(parsed: ParsedQuery, segments: string[], value: string): boolean {
  const path = segments.slice(0, -1)
  const name = segments.at(-1)
  switch (name) {
    case 'order':
      if (value) scopeAt(parsed, path).order = read('order', value, parseOrder)
      return true
    case 'limit':
    case 'offset':
      scopeAt(parsed, path)[name] = read(name, value, parseCount)
      return true
    case 'and':
    case 'or': {
      const negated = path.at(-1) === 'not'
      scopeAt(parsed, negated ? path.slice(0, -1) : path).conditions.push({
        kind: 'tree',
        join: name,
        negated,
        conditions: read('logic tree', value, parseConditions),
      })
      return true
    }
    default:
      return false
  }
}

function readFilter(parsed: ParsedQuery, key: string, segments: string[], value: string): void {
  const field = read('tree path', segments.at(-1) ?? key, (text) => {
    const scanner = new Scanner(text)
    const result = expectField(scanner)
    scanner.expectEnd()
    return result
  })
  const { negated, operation } = read('filter', value, parseOperation)
  scopeAt(parsed, segments.slice(0, -1)).conditions.push({
    kind: 'filter',
    field,
    negated,
    operation,
  })
}

function scopeAt(parsed: ParsedQuery, segments: string[]): Scope {
  const path = segments.map((name) =>
    name.startsWith('"') ? unescape(name.slice(1, -1)) : name.trim(),
  )
  const known = parsed.scopes.find((scope) => scope.path.join('\n') === path.join('\n'))
  if (known) return known
  const scope: Scope = { path, conditions: [], order: [] }
  parsed.scopes.push(scope)
  return scope
}

function parseCount(text: string): number {
  const scanner = new Scanner(text)
  const count = scanner.expect(/\d{1,15}/y, 'a whole number')
  scanner.expectEnd()
  return Number(count[0])
}

function read<T>(what: string, text: string, parse: (text: string) => T): T {
  try {
    return parse(text)
  } catch (error) {
    if (!(error instanceof ParseFailure)) throw error
    const message = `"failed to parse ${what} (${text})" (line 1, column ${error.column})`
    throw restError(400, 'PGRST100', message, { details: error.details })
  }
}
