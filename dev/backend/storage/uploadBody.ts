/*
 * Turns an upload request into bytes, a content type and a cache setting, and checks the result
 * against the limits of a bucket. `readUpload` takes a plain body itself and leaves forms to
 * `readForm`; both give the same `Upload`. `assertAllowed` is a separate step, to be called before
 * the upload is stored.
 */
import type { HonoRequest } from 'hono'

import { invalidRequest, StorageError } from './storageError'

export interface Upload {
  bytes: Uint8Array
  contentType: string
  cacheControl: string
}

const UNKNOWN_TYPE = 'application/octet-stream'

/** The characters allowed in a content type, because it is later sent as a header. */
const TYPE = /^[\x20-\x7e]+$/

/** Reads an uploaded file: plain bytes, or a form if a browser sends a `Blob`. */
export async function readUpload(request: HonoRequest): Promise<Upload> {
  const contentType = request.header('content-type') ?? UNKNOWN_TYPE
  if (contentType.startsWith('multipart/form-data')) return readForm(request)
  if (request.header('x-metadata')) throw metadataRefusal()
  return {
    bytes: new Uint8Array(await request.arrayBuffer()),
    contentType,
    cacheControl: request.header('cache-control') ?? 'no-cache',
  }
}

async function readForm(request: HonoRequest): Promise<Upload> {
  const form = await request.parseBody().catch(() => {
    throw invalidRequest('The form could not be read')
  })
  // The first field that isn't text is taken as the file, whatever its name.
  const file = Object.values(form).find((value) => typeof value !== 'string')
  if (!(file instanceof Blob)) throw invalidRequest('The form holds no file')
  const { cacheControl: seconds, metadata } = form
  if (metadata) throw metadataRefusal()
  // A blob without a type has an empty string there, which `TYPE` rejects, so the unknown type is
  // used. A `cacheControl` of `3600` becomes `max-age=3600`.
  return {
    bytes: new Uint8Array(await file.arrayBuffer()),
    contentType: TYPE.test(file.type) ? file.type : UNKNOWN_TYPE,
    cacheControl:
      typeof seconds === 'string' && /^\d+$/.test(seconds) ? `max-age=${seconds}` : 'no-cache',
  }
}

const metadataRefusal = () =>
  invalidRequest('The development backend does not store metadata of files')

export interface BucketLimits {
  file_size_limit: number | null
  allowed_mime_types: string[] | null
}

/**
 * Applies when the bucket's limit is null. A limit of 0 is kept, because `??` replaces only null
 * and undefined.
 */
const DEFAULT_SIZE_LIMIT = 50 * 1024 * 1024

export function assertAllowed({ bytes, contentType }: Upload, limits: BucketLimits) {
  if (bytes.length > (limits.file_size_limit ?? DEFAULT_SIZE_LIMIT)) {
    const message = 'The object exceeded the maximum allowed size'
    throw new StorageError(413, 'Payload too large', message)
  }
  const allowed = limits.allowed_mime_types
  // Null and an empty list both accept every type.
  if (!allowed?.length) return
  // Compared with its parameters: `image/jpeg; q=1` is refused where only `image/jpeg` is allowed.
  const family = `${contentType.split('/')[0]}/*`
  if (!allowed.some((each) => each === contentType || each === family)) {
    throw new StorageError(415, 'invalid_mime_type', `mime type ${contentType} is not supported`)
  }
}
