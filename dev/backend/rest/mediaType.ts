/*
 * Decides in which format a response is sent, based on the header `Accept`. A procedure with a
 * media type of its own can only be accepted or refused, while other requests get the best match
 * among the database's aggregates and the built-in formats. Both ways end in a `Format`, or in a
 * 406 error when nothing fits.
 */
import { restError } from './errors'
import { type RowFormat } from './schemaCache'

/** The format of a response body. */
export interface Format {
  kind: 'array' | 'object' | 'csv' | 'text' | 'bytes'
  stripNulls: boolean
  contentType: string
  /** The database aggregate that turns all rows into the body. */
  aggregate?: RowFormat
}

export const JSON_LIST: Format = {
  kind: 'array',
  stripNulls: false,
  contentType: 'application/json; charset=utf-8',
}

/** The format of a procedure that returns its own media type, such as a page or a picture. */
export function ownFormat(
  media: { type: string; isBinary: boolean },
  header: string | null,
): Format {
  const [group] = media.type.split('/')
  const accepted = header || '*/*'
  if (![media.type, `${group}/*`, '*/*'].some((type) => accepted.includes(type))) {
    throw unavailable([accepted])
  }
  return formatAs(media)
}

// Types that are sent with `charset=utf-8`.
const UNICODE_TYPES = ['application/json', 'text/csv', 'text/plain', 'text/xml']

function formatAs({ type, isBinary }: { type: string; isBinary: boolean }): Format {
  // A wildcard says nothing about the content, so such a body is labelled as plain bytes.
  const contentType = type === '*/*' ? 'application/octet-stream' : type
  return {
    kind: isBinary ? 'bytes' : 'text',
    stripNulls: false,
    contentType: contentType + (UNICODE_TYPES.includes(type) ? '; charset=utf-8' : ''),
  }
}

const unavailable = (types: string[]) =>
  restError(406, 'PGRST107', `None of these media types are available: ${types.join(', ')}`)

/** The format that the header `Accept` prefers, out of those that exist. */
export function acceptedFormat(header: string | null, own: RowFormat[]): Format {
  // The sort is stable, so types of equal quality stay in the order of the header.
  // `text/csv;q=0.5, application/json` tries JSON first, as a type without `q` counts as 1.
  const accepted = (header || '*/*')
    .split(',')
    .map((type) => type.trim())
    .sort((one, other) => qualityOf(other) - qualityOf(one))
  for (const type of accepted) {
    // Aggregates come before the built-in formats, so one for `text/csv` replaces the usual CSV
    // output.
    const aggregate = own.find((candidate) => candidate.type === type.split(';')[0])
    if (aggregate) return { ...formatAs(aggregate), aggregate }
    const format = formatOf(type)
    if (format) return format
  }
  throw unavailable(accepted)
}

const qualityOf = (type: string): number => Number(/;\s*q=([\d.]+)/.exec(type)?.[1] ?? 1)

function formatOf(text: string): Format | undefined {
  const [type, ...options] = text.split(';').map((part) => part.trim().toLowerCase())
  const stripNulls = options.includes('nulls=stripped')
  const suffix = `${stripNulls ? ';nulls=stripped' : ''}; charset=utf-8`
  switch (type) {
    case '*/*':
    case 'application/*':
    case 'application/json':
      // This object is shared between requests, so callers must not change it.
      return JSON_LIST
    case 'application/vnd.pgrst.array':
    case 'application/vnd.pgrst.array+json':
      // Without stripped nulls the body is an ordinary JSON list, and is labelled
      // `application/json` as well.
      if (!stripNulls) return JSON_LIST
      return { kind: 'array', stripNulls, contentType: `application/vnd.pgrst.array+json${suffix}` }
    case 'application/vnd.pgrst.object':
    case 'application/vnd.pgrst.object+json':
      return {
        kind: 'object',
        stripNulls,
        contentType: `application/vnd.pgrst.object+json${suffix}`,
      }
    case 'text/csv':
      return { kind: 'csv', stripNulls: false, contentType: 'text/csv; charset=utf-8' }
    default:
      return undefined
  }
}
