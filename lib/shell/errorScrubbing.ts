/**
 * Removes from crash reports what would reveal private files or grant access: the paths of stored
 * objects, and the values of token and code parameters.
 */
const REDACTED = '[redacted]'
const CIRCULAR = '[Circular]'
const TRUNCATED = '[Truncated]'
const PRIVATE_STORAGE_BUCKETS = ['collection-images', 'chat-images', 'moderation-evidence']
const MAX_DEPTH = 5

const SLASH = '(?:/|%2[Ff])'
/** Matches the end of a URL inside a text. */
const STOP = `(?:[?#"'<>),\\]\\s]|%3[Ff]|%23|%26)`
const UP_TO_STOP = `(?:(?!${STOP})[\\s\\S])+`

const ACCESS = `(?:public|sign|authenticated|info|upload${SLASH}sign)`
const OPERATION = '(?:list|move|copy|public|sign|authenticated|info|upload)'
const STORED_OBJECT = new RegExp(
  `(${SLASH}storage${SLASH}v1${SLASH}(?:object|render${SLASH}image)${SLASH}(?:${ACCESS}${SLASH})?` +
    `(?!${OPERATION}(?:${SLASH}|${STOP}|$))(?:(?!${SLASH}|${STOP})[\\s\\S])+${SLASH})${UP_TO_STOP}`,
  'g',
)
const PRIVATE_PATH = new RegExp(
  `(${SLASH}(?:${PRIVATE_STORAGE_BUCKETS.join('|')})${SLASH})(?!\\[redacted\\])${UP_TO_STOP}`,
  'g',
)
const SECRET_PARAMETER =
  /((?:[?&#]|%3f|%26|%23)(?:code|token_hash|[\w.-]*token)(?:=|%3d))(?:(?!%26|%23)[^&#"'<>),\]\s])*/gi

export function scrubUrlString(text: string): string {
  return text
    .replace(STORED_OBJECT, `$1${REDACTED}`)
    .replace(PRIVATE_PATH, `$1${REDACTED}`)
    .replace(SECRET_PARAMETER, `$1${REDACTED}`)
}

function scrubQueryString(text: string): string {
  return text.startsWith('?') ? scrubUrlString(text) : scrubUrlString(`?${text}`).slice(1)
}

type Fields = Record<string, unknown>

const isObject = (value: unknown): value is Fields =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

function isPlainRecord(value: unknown): value is Fields {
  if (!isObject(value)) return false
  const base: unknown = Object.getPrototypeOf(value)
  return base === null || Object.getPrototypeOf(base) === null
}

/** Returns a scrubbed copy. `path` holds the objects around the value, to detect cycles. */
function scrubDeep(value: unknown, key = '', path: readonly unknown[] = []): unknown {
  if (typeof value === 'string') {
    return /query(?:_string)?$/i.test(key) ? scrubQueryString(value) : scrubUrlString(value)
  }
  if (!Array.isArray(value) && !isPlainRecord(value)) return value
  if (path.includes(value)) return CIRCULAR
  if (path.length >= MAX_DEPTH) return TRUNCATED

  const inside = [...path, value]
  if (Array.isArray(value)) return value.map((element) => scrubDeep(element, '', inside))
  const copy: Fields = Object.create(Object.getPrototypeOf(value))
  for (const [name, field] of Object.entries(value)) {
    // An assignment to `__proto__` would set the prototype of the copy instead of a field.
    Object.defineProperty(copy, name, {
      value: scrubDeep(field, name, inside),
      configurable: true,
      enumerable: true,
      writable: true,
    })
  }
  return copy
}

function scrubFields(item: Fields, ...names: string[]): void {
  for (const name of names) {
    if (item[name] !== undefined) item[name] = scrubDeep(item[name], name)
  }
}

function scrubText(item: Fields, name: string, scrub = scrubUrlString): void {
  const text = item[name]
  if (typeof text === 'string') item[name] = scrub(text)
}

// The hooks of the crash reporter: each changes its item in place and returns it.

export function scrubBreadcrumb<Item extends object>(breadcrumb: Item): Item {
  scrubText(breadcrumb as Fields, 'message')
  scrubFields(breadcrumb as Fields, 'data')
  return breadcrumb
}

export function scrubSpan<Item extends object>(span: Item): Item {
  scrubText(span as Fields, 'description')
  scrubFields(span as Fields, 'data')
  return span
}

const records = (value: unknown): Fields[] => (Array.isArray(value) ? value.filter(isObject) : [])

export function scrubSentryEvent<Item extends object>(item: Item): Item {
  const event = item as Fields
  const { request, exception, contexts } = event
  if (isObject(request)) {
    scrubText(request, 'url')
    scrubText(request, 'query_string', scrubQueryString)
  }
  scrubText(event, 'transaction')
  scrubFields(event, 'message', 'logentry', 'extra')
  if (isObject(exception)) records(exception.values).forEach((value) => scrubText(value, 'value'))
  records(event.breadcrumbs).forEach(scrubBreadcrumb)
  records(event.spans).forEach(scrubSpan)
  if (isObject(contexts) && isObject(contexts.trace)) scrubSpan(contexts.trace)
  return item
}
