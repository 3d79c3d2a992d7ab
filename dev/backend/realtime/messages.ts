import type { RawData } from 'ws'

/** One message of the client's channel protocol. */
export interface Message {
  topic: string
  event: string
  payload: Record<string, unknown>
  ref: string | null
  joinRef: string | null
}

/** Version 1 encodes a message as an object, version 2 as an array. */
export type ProtocolVersion = '1.0.0' | '2.0.0'

const textOrNull = (value: unknown) => (typeof value === 'string' ? value : null)

/** Returns null for invalid messages and for binary frames, which only carry broadcasts. */
export function decodeMessage(data: RawData, isBinary: boolean): Message | null {
  if (isBinary) return null
  let message: unknown
  try {
    message = JSON.parse(data.toString())
  } catch {
    return null
  }
  if (typeof message !== 'object' || message === null) return null
  const fields = Array.isArray(message)
    ? {
        join_ref: message[0],
        ref: message[1],
        topic: message[2],
        event: message[3],
        payload: message[4],
      }
    : (message as Record<string, unknown>)
  const { topic, event, payload } = fields
  if (typeof topic !== 'string' || typeof event !== 'string') return null
  return {
    topic,
    event,
    payload: typeof payload === 'object' && payload ? (payload as Message['payload']) : {},
    ref: textOrNull(fields.ref),
    joinRef: textOrNull(fields.join_ref),
  }
}

export function encodeMessage(message: Message, version: ProtocolVersion): string {
  const { topic, event, payload, ref, joinRef } = message
  return JSON.stringify(
    version === '1.0.0'
      ? { topic, event, payload, ref, join_ref: joinRef }
      : [joinRef, ref, topic, event, payload],
  )
}
