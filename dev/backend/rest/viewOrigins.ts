import { type Table } from './schemaCache'

export interface Origin {
  table: Table
  column: string
}

/** By view id and column name: the table column that a view's column shows unchanged. */
export type ViewOrigins = Map<number, Map<string, Origin>>

interface Target {
  column: string
  table: number
  number: number
}

const TARGET = /:resname (\S+) .*?:resorigtbl (\d+) :resorigcol (\d+)/g

/** Finds the table column behind each plain column of a view, also through nested views. */
export function originsOf(
  definitions: Map<number, string>,
  tables: Map<number, Table>,
  columnName: Map<string, string>,
): ViewOrigins {
  const targets = new Map([...definitions].map(([view, text]) => [view, targetsOf(text)]))

  const trace = (tableId: number, number: number): Origin | undefined => {
    const name = columnName.get(`${tableId}.${number}`)
    const table = tables.get(tableId)
    if (!definitions.has(tableId)) {
      return table && name !== undefined ? { table, column: name } : undefined
    }
    const target = targets.get(tableId)?.find(({ column }) => column === name)
    return target && trace(target.table, target.number)
  }

  return new Map(
    [...targets].map(([view, columns]) => [
      view,
      new Map(
        columns.flatMap(({ column, table, number }) => {
          const origin = trace(table, number)
          return origin ? [[column, origin] as const] : []
        }),
      ),
    ]),
  )
}

/** Reads the output columns from the stored form of a view's query. */
function targetsOf(definition: string): Target[] {
  const text = outerTargetList(definition)
  return [...text.matchAll(TARGET)].map(([, name = '', table, number]) => ({
    column: name.replace(/\\(.)/g, '$1'),
    table: Number(table),
    number: Number(number),
  }))
}

/** The target list of the outermost query, one brace deep. Subqueries have lists of their own. */
function outerTargetList(definition: string): string {
  let depth = 0
  let start = -1
  for (let at = 0; at < definition.length; at++) {
    const sign = definition[at]
    if (sign === '\\') at++
    else if (sign === '{') depth++
    else if (sign === '}') depth--
    else if (sign === ':' && depth === 1) {
      if (start >= 0) return definition.slice(start, at)
      if (definition.startsWith(':targetList', at)) start = at
    }
  }
  return ''
}
