// How deeply brackets may nest: far less than what overflows the stack of the embedded Postgres.
const STATEMENT_LIMIT = 100
const VALUE_LIMIT = 1000

/**
 * Throws if a statement or a value nests too deeply, with the error of other Postgres servers. The
 * embedded Postgres can't check its own stack: an overflow would make it unusable for everybody.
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

/**
 * Whether brackets nest deeper than the limit. With `hasQuotes`, those within double quotes don't
 * count.
 */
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
