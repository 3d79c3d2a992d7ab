import { validateB1 } from '@/lib/cabinet/format/b1'
import {
  enumKey,
  fitsIn,
  MAX_BRIDGE_BYTES,
  parseStrictJson,
  record,
  requireValue,
} from '@/lib/cabinet/format/checks'
import type { B1Payload } from '@/lib/cabinet/format/payload'
import { isRecord, type Fields } from '@/lib/cabinet/model/ownKeys'

export const CABINET_SYNC_CHANNEL = 'tandrelix.cabinet.sync'
/** Name of the page's global function that receives the app's sync messages. */
export const CABINET_SYNC_RECEIVER = '__TANDRELIX_CABINET_SYNC_RECEIVE__'

/** Messages from the app to the page. The page's reply has the same `requestId`. */
export type CabinetAppMessage =
  | { type: 'hello' }
  | { type: 'clear_workspace' | 'open_workspace'; requestId: string; workspaceKey: string }
  | { type: 'apply_layout'; requestId: string; payload: B1Payload }
  /** With null, the page shows its own room again. */
  | { type: 'preview_layout'; requestId: string; payload: B1Payload | null }
  | { type: 'claim_legacy'; requestId: string }
  /** Confirms that the change with this id is stored on the device. */
  | { type: 'layout_received'; requestId: string }

/** The room after an edit in the page, which the app has yet to store. */
export interface PageChange {
  changeId: string
  payload: B1Payload
}

const BLOCK_REASONS = ['storage_unavailable', 'capacity_exceeded', 'invalid_layout'] as const
type EditBlockReason = (typeof BLOCK_REASONS)[number]

const APPLY_FAILURES = [
  'workspace_busy',
  'read_only',
  'storage_unavailable',
  'invalid_geometry',
  'renderer_unavailable',
] as const
export type ApplyResult = 'applied' | (typeof APPLY_FAILURES)[number]

interface WorkspaceOpened {
  type: 'workspace_opened'
  requestId: string
  writable: boolean
  /** The page still has a layout of its older version, which the member can copy. */
  legacyAvailable: boolean
  draft?: PageChange
  blocked?: EditBlockReason
  readOnlyReason?: 'locks_unavailable'
}

export type CabinetSyncMessage =
  /** Without writer locks, two pages on this device could overwrite each other. */
  | { type: 'ready'; localWriterLocks?: boolean }
  | { type: 'failed' | 'edit_blocked'; reason?: string }
  | ({ type: 'layout_changed' } & PageChange)
  | WorkspaceOpened
  | { type: 'layout_applied'; requestId: string; result: ApplyResult }
  | { type: 'workspace_cleared'; requestId: string; ok: boolean; reason?: string }
  | {
      type: 'legacy_claimed'
      requestId: string
      ok: boolean
      reason?: string
      payload?: B1Payload
    }

const MAX_DEPTH = 16
const IDENTIFIER = /^[0-9a-f-]{36}$/
const REASON = /^[a-z_]{1,48}$/

export const isIdentifier = (value: unknown): value is string =>
  typeof value === 'string' && IDENTIFIER.test(value)

function requireFlag(value: unknown): asserts value is boolean {
  requireValue(typeof value === 'boolean')
}

export function encodeSyncMessage(nonce: string, message: CabinetAppMessage): string {
  const text = JSON.stringify({ channel: CABINET_SYNC_CHANNEL, v: 1, nonce, ...message })
  if (!fitsIn(text, MAX_BRIDGE_BYTES)) throw new Error('Cabinet sync message too large')
  return text
}

function readChange(value: unknown): PageChange {
  record(value, ['changeId', 'payload'])
  requireValue(isIdentifier(value.changeId))
  return { changeId: value.changeId, payload: validateB1(value.payload) }
}

function readOpened(requestId: string, fields: Fields): WorkspaceOpened {
  record(fields, ['writable', 'legacyAvailable'], ['draft', 'blocked', 'readOnlyReason'])
  const { writable, legacyAvailable, draft, blocked, readOnlyReason } = fields
  requireFlag(writable)
  requireFlag(legacyAvailable)
  const opened: WorkspaceOpened = { type: 'workspace_opened', requestId, writable, legacyAvailable }
  if (blocked !== undefined) {
    enumKey(blocked, BLOCK_REASONS)
    opened.blocked = blocked
  }
  if (draft !== undefined) {
    requireValue(writable && blocked === undefined)
    opened.draft = readChange(draft)
  }
  if (readOnlyReason !== undefined) {
    requireValue(readOnlyReason === 'locks_unavailable')
    requireValue(!writable && !legacyAvailable && blocked === undefined)
    opened.readOnlyReason = readOnlyReason
  }
  return opened
}

function readReply(type: unknown, { requestId, ...fields }: Fields): CabinetSyncMessage {
  requireValue(isIdentifier(requestId))
  if (type === 'workspace_opened') return readOpened(requestId, fields)
  record(fields, ['ok'], type === 'legacy_claimed' ? ['reason', 'payload'] : ['reason'])
  const { ok, payload } = fields
  requireFlag(ok)
  const reason = readReason(fields)
  switch (type) {
    case 'layout_applied':
      if (ok) {
        requireValue(!('reason' in fields))
        return { type, requestId, result: 'applied' }
      }
      enumKey(reason, APPLY_FAILURES)
      return { type, requestId, result: reason }
    case 'workspace_cleared':
      return { type, requestId, ok, reason }
    case 'legacy_claimed':
      return {
        type,
        requestId,
        ok,
        reason,
        payload: payload === undefined ? undefined : validateB1(payload),
      }
    default:
      throw new Error('Unknown message')
  }
}

/** Returns undefined for a malformed reason. All messages but `layout_applied` stay valid then. */
const readReason = ({ reason }: Fields) =>
  typeof reason === 'string' && REASON.test(reason) ? reason : undefined

function read(text: string, expected: string): CabinetSyncMessage {
  const message = parseStrictJson(text, MAX_BRIDGE_BYTES, MAX_DEPTH)
  requireValue(isRecord(message))
  const { channel, v, nonce, type, ...fields } = message
  requireValue(channel === CABINET_SYNC_CHANNEL && v === 1 && nonce === expected)
  switch (type) {
    case 'ready': {
      record(fields, [], ['localWriterLocks'])
      if (!('localWriterLocks' in fields)) return { type }
      requireFlag(fields.localWriterLocks)
      return { type, localWriterLocks: fields.localWriterLocks }
    }
    case 'failed':
    case 'edit_blocked':
      record(fields, [], ['reason'])
      return { type, reason: readReason(fields) }
    case 'layout_changed':
      return { type, ...readChange(fields) }
    default:
      return readReply(type, fields)
  }
}

/** The last parsed message. Each one is parsed twice, and checking a full room is slow. */
let last: { text: string; nonce: string; message: CabinetSyncMessage } | undefined

/** Parses a message from the page; null if it is invalid or has another nonce. */
export function parseSyncMessage(text: string, nonce: string): CabinetSyncMessage | null {
  if (last?.text === text && last.nonce === nonce) return last.message
  try {
    last = { text, nonce, message: read(text, nonce) }
    return last.message
  } catch {
    return null
  }
}
