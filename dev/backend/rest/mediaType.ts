import { restError } from './errors'

/** The form in which rows are answered. */
export interface Format {
  kind: 'array' | 'object' | 'csv' | 'text' | 'bytes'
  stripNulls: boolean
  contentType: string
}

/** The form of a procedure that decides itself what it answers with, say a page or a picture. */
export function ownFormat(
  media: { type: string; isBinary: boolean },
  header: string | null,
): Format {
  const [group] = media.type.split('/')
  const accepted = header || '*/*'
  if (![media.type, `${group}/*`, '*/*'].some((type) => accepted.includes(type))) {
    throw unavailable([accepted])
  }
  return {
    kind: media.isBinary ? 'bytes' : 'text',
    stripNulls: false,
    contentType: media.type === '*/*' ? 'application/octet-stream' : media.type,
  }
}

const unavailable = (types: string[]) =>
  restError(406, 'PGRST107', `None of these media types are available: ${types.join(', ')}`)

/** The first form of the header `Accept` that exists. */
export function acceptedFormat(header: string | null): Format {
  const accepted = (header || '*/*').split(',').map((type) => type.trim())
  for (const type of accepted) {
    const format = formatOf(type)
    if (format) return format
  }
  throw unavailable(accepted)
}

function formatOf(text: string): Format | undefined {
  const [type, ...options] = text.split(';').map((part) => part.trim().toLowerCase())
  const stripNulls = options.includes('nulls=stripped')
  const suffix = `${stripNulls ? ';nulls=stripped' : ''}; charset=utf-8`
  switch (type) {
    case '*/*':
    case 'application/*':
    case 'application/json':
      return { kind: 'array', stripNulls: false, contentType: 'application/json; charset=utf-8' }
    case 'application/vnd.pgrst.array':
    case 'application/vnd.pgrst.array+json':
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
