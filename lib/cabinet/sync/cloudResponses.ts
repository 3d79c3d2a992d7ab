import { parseB1 } from '@/lib/cabinet/format/b1'
import type { B1Payload } from '@/lib/cabinet/format/payload'
import type { Fields } from '@/lib/cabinet/model/ownKeys'

/** Identifies a version of the layout in the cloud. Revision 0 means that there is none yet. */
export interface CabinetHead {
  revision: string
  payload_hash?: unknown
  /** When this version was stored in the cloud. */
  updated_at?: unknown
}

export const isRevision = (value: unknown): value is string =>
  typeof value === 'string' && /^(?:0|[1-9]\d{0,18})$/.test(value)

/** Compares revisions as text, because they can be too large for a JavaScript number. */
export const isNewer = (revision: string, than: string) =>
  revision.length === than.length ? revision > than : revision.length > than.length

export function parseHead({ revision, payload_hash, updated_at }: Fields): CabinetHead {
  if (!isRevision(revision)) throw new Error('Invalid cabinet head')
  return { revision, payload_hash, updated_at }
}

/** The room in a response; undefined if this app can't read it. */
export function readPayload({ payload }: Fields): B1Payload | undefined {
  try {
    return parseB1(JSON.stringify(payload))
  } catch {
    return undefined
  }
}

export class CabinetSyncHttpError extends Error {
  constructor(
    readonly status: number,
    readonly retryAfterSeconds?: number,
  ) {
    super('Cabinet RPC request failed')
  }
}

export const retryAfterOf = (error: unknown) =>
  error instanceof CabinetSyncHttpError ? error.retryAfterSeconds : undefined

export const isAccessDenied = (error: unknown) =>
  error instanceof CabinetSyncHttpError && (error.status === 401 || error.status === 403)
