/** Where and why a text of the query string could not be read. */
export class ParseFailure extends Error {
  constructor(
    readonly column: number,
    readonly details: string,
  ) {
    super(details)
  }
}

/** Reads a text from left to right. Patterns must be sticky. */
export class Scanner {
  private position = 0

  constructor(private readonly text: string) {}

  get done(): boolean {
    return this.position >= this.text.length
  }

  /** Consumes what the pattern matches at the current position, if anything. */
  take(pattern: RegExp): RegExpExecArray | undefined {
    pattern.lastIndex = this.position
    const found = pattern.exec(this.text)
    if (found) this.position = pattern.lastIndex
    return found ?? undefined
  }

  expect(pattern: RegExp, expected: string): RegExpExecArray {
    return this.take(pattern) ?? this.fail(expected)
  }

  takeRest(): string {
    const rest = this.text.slice(this.position)
    this.position = this.text.length
    return rest
  }

  expectEnd(): void {
    if (!this.done) this.fail('end of input')
  }

  fail(expected: string): never {
    const next = [...this.text.slice(this.position)][0]
    const found =
      next === undefined ? 'unexpected end of input' : `unexpected ${JSON.stringify(next)}`
    throw new ParseFailure(this.position + 1, `${found} expecting ${expected}`)
  }
}

const QUOTED = /\s*"((?:[^"\\]|\\[^])*)"\s*/y
const PLAIN_NAME = /(?:[\p{L}\p{N}_ $]|-(?!>))+/uy

export const unescape = (text: string): string => text.replace(/\\([^])/g, '$1')

/** Reads the name of a column, table or constraint. Names with special characters are quoted. */
export function takeName(scanner: Scanner): string | undefined {
  const quoted = scanner.take(QUOTED)
  if (quoted) return unescape(quoted[1] ?? '')
  return scanner.take(PLAIN_NAME)?.[0].trim() || undefined
}

export function expectName(scanner: Scanner): string {
  return takeName(scanner) ?? scanner.fail('field name (* or [a..z0..9_$])')
}

/** A step into a JSON value: `->` keeps it JSON, `->>` makes it a text. */
export interface JsonStep {
  arrow: '->' | '->>'
  key: string | number
}

export interface Field {
  name: string
  path: JsonStep[]
}

const ARROW = /->>?/y
const INDEX = /-?\d+(?=$|->|::|[.,)])/y

export function expectField(scanner: Scanner): Field {
  return { name: expectName(scanner), path: takePath(scanner) }
}

export function takePath(scanner: Scanner): JsonStep[] {
  const path: JsonStep[] = []
  for (let arrow = scanner.take(ARROW); arrow; arrow = scanner.take(ARROW)) {
    const index = scanner.take(INDEX)
    path.push({
      arrow: arrow[0] as JsonStep['arrow'],
      key: index ? Number(index[0]) : expectName(scanner),
    })
  }
  return path
}
