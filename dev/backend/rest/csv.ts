/*
 * Reads CSV in two steps: `linesOf` cuts the text into lines of cells, and `parseCsv` pairs them
 * with the header.
 */
import { invalidBody } from './errors'

const CELL = /(?:"((?:[^"]|"")*)"|([^",\r\n]*))(,|\r?\n|$)/y

/** Parses CSV into objects with the keys of the first line. An unquoted NULL becomes null. */
export function parseCsv(text: string): Record<string, string | null>[] {
  const [header = [], ...lines] = linesOf(text)
  return lines.map((line) => {
    if (line.length !== header.length)
      throw invalidBody('All lines must have same number of fields')
    // An unquoted NULL in the header was read as null and gets its name back.
    return Object.fromEntries(header.map((name, index) => [name ?? 'NULL', line[index] ?? null]))
  })
}

function linesOf(text: string): (string | null)[][] {
  const lines: (string | null)[][] = []
  let line: (string | null)[] = []
  // The sticky pattern is shared and still holds the position where the previous call ended.
  CELL.lastIndex = 0
  while (CELL.lastIndex < text.length) {
    const cell = CELL.exec(text)
    if (!cell) throw invalidBody('The CSV could not be read')
    const [, quoted, plain = '', end] = cell
    line.push(
      quoted === undefined ? (plain === 'NULL' ? null : plain) : quoted.replaceAll('""', '"'),
    )
    if (end === ',' && CELL.lastIndex < text.length) continue
    // A comma at the very end leaves one empty cell: `a,` has two.
    if (end === ',') line.push('')
    lines.push(line)
    line = []
  }
  return lines
}
