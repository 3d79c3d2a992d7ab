// Each is well below what the stack of the embedded Postgres takes.
const STATEMENT_LIMIT = 100
const VALUE_LIMIT = 1000

/**
 * The embedded Postgres cannot watch its own stack: what nests too deeply would leave it unusable
 * for everybody, so it is refused with the error that other Postgres servers give.
 */
export function assertShallow(sql: string, values: unknown[] = []): void {
  const isShallow =
    !nestsDeeper(sql, STATEMENT_LIMIT, { hasQuotes: true }) &&
    values.every((value) => typeof value !== 'string' || !isDeepValue(value))
  if (!isShallow) throw stackExhausted()
}

export const stackExhausted = () =>
  Object.assign(new Error('stack depth limit exceeded'), { severity: 'ERROR', code: '54001' })

const isDeepValue = (value: string): boolean => {
  const isJson = /^\s*[[{]/.test(value)
  return nestsDeeper(value, VALUE_LIMIT, { hasQuotes: isJson, hasEscapes: isJson })
}

/** Counts the open brackets, except for those within quotes. */
function nestsDeeper(
  text: string,
  limit: number,
  { hasQuotes, hasEscapes }: { hasQuotes: boolean; hasEscapes?: boolean },
): boolean {
  if (text.length <= limit) return false
  let depth = 0
  let isQuoted = false
  for (let at = 0; at < text.length; at++) {
    const sign = text[at]
    if (sign === '"') isQuoted = hasQuotes && !isQuoted
    else if (isQuoted) {
      if (sign === '\\' && hasEscapes) at++
    } else if (sign === '(' || sign === '[' || sign === '{') {
      if (++depth > limit) return true
    } else if (depth > 0 && (sign === ')' || sign === ']' || sign === '}')) depth--
  }
  return false
}
