import { isNum } from '@/lib/cabinet/model/numbers'
import { isRecord, parseRecord, type Fields } from '@/lib/cabinet/model/ownKeys'
import { parseUrl } from '@/lib/core/parseUrl'

/** In photo mode, only the room is shown, without the header and the editing controls. */
export type LabMode = 'edit' | 'photo'

/** Messages of the diagnostics script that runs in the page (see labProbe.ts). */
export type LabMessage =
  | { kind: 'probe'; data: Fields }
  | { kind: 'fps'; frames: number; maxGapMs: number }
  | { kind: 'event'; name: string; detail?: string }

export const LAB_MESSAGE_MAX_CHARS = 20_000
const MODE_MAX_CHARS = 256

/** Reads the page's mode from a message; null unless its origin and token are the expected ones. */
export function parseNativeLabModeMessage(
  text: string,
  sender: string,
  channel: string,
  origin: string | null,
): LabMode | null {
  const message = parseUrl(sender)?.origin === origin ? parseRecord(text, MODE_MAX_CHARS) : null
  if (!message || Object.keys(message).length !== 3) return null
  const { type, mode } = message
  if (type !== 'cabinet:mode' || message.channel !== channel) return null
  return mode === 'edit' || mode === 'photo' ? mode : null
}

/** Puts a text on one line: each run of control characters becomes a space. */
export const oneLine = (text: string) => text.replace(/[\u0000-\u001f\u007f\u2028\u2029]+/g, ' ')

export function parseLabMessage(text: string, channel: string): LabMessage | null {
  const message = parseRecord(text, LAB_MESSAGE_MAX_CHARS)
  if (message?.channel !== channel) return null
  const { kind, data, frames, maxGapMs, name, detail } = message
  if (kind === 'probe' && isRecord(data)) return { kind, data }
  if (kind === 'fps' && isNum(frames) && isNum(maxGapMs)) return { kind, frames, maxGapMs }
  if (kind !== 'event' || typeof name !== 'string' || name.length > 100) return null
  return {
    kind,
    name: oneLine(name),
    ...(typeof detail === 'string' && { detail: oneLine(detail).slice(0, 300) }),
  }
}
