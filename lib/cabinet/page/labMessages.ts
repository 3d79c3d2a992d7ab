import { isNum } from '@/lib/cabinet/model/numbers'
import { isRecord, parseRecord, type Fields } from '@/lib/cabinet/model/ownKeys'
import { parseUrl } from '@/lib/core/parseUrl'

/** The page's two ways to be used: furnishing, or looking at it without anything around it. */
export type LabMode = 'edit' | 'photo'

/** What the probe in the page tells members who see the diagnostics. */
export type LabMessage =
  | { kind: 'probe'; data: Fields }
  | { kind: 'fps'; frames: number; maxGapMs: number }
  | { kind: 'event'; name: string; detail?: string }

export const LAB_MESSAGE_MAX_CHARS = 20_000
const MODE_MAX_CHARS = 256

/** The mode that a page of the given origin reports under the token of this load. */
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

/** One line of a text: any run of control characters becomes a blank. */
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
