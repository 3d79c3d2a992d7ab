/*
 * Decides whether an unknown value is a valid B1 payload and converts between payload, text and
 * room. The reading functions go through `open()`, which checks the structure first, then the
 * items inside the payload's room, and at last expands the payload and has the layout model read
 * it. `validateB1()` remembers accepted objects in `checked`, a cache keyed by object identity, so
 * parsing fills it and `stringifyB1()` takes the JSON from it. `decodeB1()` doesn't use the cache,
 * since it needs the expanded room.
 */
import {
  array,
  MAX_PAYLOAD_BYTES,
  parseStrictJson,
  record,
  requireValue,
  utf8Bytes,
} from '@/lib/cabinet/format/checks'
import { expand, requirePlaceable, type FurnishedRoom } from '@/lib/cabinet/format/expansion'
import type { B1Payload } from '@/lib/cabinet/format/payload'
import {
  checkCabinets,
  checkEnvironment,
  checkFurniture,
  checkPatches,
  checkRoomChoice,
} from '@/lib/cabinet/format/payloadRules'
import { inRoom } from '@/lib/cabinet/model/currentRoom'
import { createEmptyLayout, layoutBlocked } from '@/lib/cabinet/model/emptyLayout'

const MAX_CABINETS = 128
const MAX_FURNITURE = 256

/** Checks a whole payload. Throws at the first error; nothing is repaired. */
function open(value: unknown): { payload: B1Payload; room: FurnishedRoom; text: string } {
  record(value, ['schemaVersion', 'codec', 'layout', 'environment'])
  const { schemaVersion, codec, layout, environment } = value
  requireValue((schemaVersion === 1 || schemaVersion === 2) && codec === 'B1', 'unsupported_layout')
  requireValue(typeof environment === 'object' && environment !== null)
  // Version and list must agree both ways: a version 1 payload with `lampInstances` is refused,
  // and so is a version 2 payload without them.
  requireValue('lampInstances' in environment === (schemaVersion === 2))
  record(layout, ['cabinets', 'furniture'], ['curtain', 'room', 'patches'])
  const { cabinets, furniture } = layout
  const curtain = 'curtain' in layout
  requireValue(!curtain || layout.curtain === true)
  array(cabinets, MAX_CABINETS)
  array(furniture, MAX_FURNITURE)
  if ('room' in layout) checkRoomChoice(layout.room)

  const payload = value as unknown as B1Payload
  // The rules compare positions with `ROOM_BOX`, which depends on the current room, so they must
  // run within this callback.
  const room = inRoom(layout.room, () => {
    const { walls } = createEmptyLayout(layoutBlocked(curtain), curtain)
    // A single `ids` set serves cabinets, parts, furniture and patches, so an id can't occur twice
    // in a payload.
    const context = { walls, loft: payload.layout.room?.type === 'loft', ids: new Set<string>() }
    checkCabinets(cabinets, context)
    for (const item of furniture) checkFurniture(item, context)
    if ('patches' in layout) checkPatches(layout.patches, context)
    checkEnvironment(environment, context)
    const furnished = expand(payload, walls)
    requirePlaceable(furnished.layout)
    return furnished
  })
  // The size is measured on the JSON written anew, so spaces in a received text don't count here.
  const text = JSON.stringify(payload)
  requireValue(utf8Bytes(text) <= MAX_PAYLOAD_BYTES, 'capacity_exceeded')
  return { payload, room, text }
}

/** Valid payloads with their JSON. A check can take 100 ms, and each edit needs several. */
const checked = new WeakMap<object, string>()

const isObject = (value: unknown): value is object => typeof value === 'object' && value !== null

/** Returns a valid payload as it is. Throws a `CabinetFormatError` for anything else. */
export function validateB1(value: unknown): B1Payload {
  // A hit skips the checks, which holds only as long as nobody changes a payload after it was
  // accepted.
  if (isObject(value) && checked.has(value)) return value as B1Payload
  const { payload, text } = open(value)
  checked.set(payload, text)
  return payload
}

export const parseB1 = (text: unknown): B1Payload => validateB1(parseStrictJson(text))

export const stringifyB1 = (value: unknown): string =>
  checked.get(validateB1(value)) ?? JSON.stringify(value)

/** The room that a payload describes, as a copy. */
export const decodeB1 = (value: unknown): FurnishedRoom =>
  JSON.parse(JSON.stringify(open(value).room)) as FurnishedRoom

/**
 * The version 2 form needs its empty list, or `validateB1()` would refuse it.
 */
export function createEmptyB1(schemaVersion: 1 | 2 = 1): B1Payload {
  if (schemaVersion !== 1 && schemaVersion !== 2) throw new Error('Unsupported cabinet schema')
  return {
    schemaVersion,
    codec: 'B1',
    layout: { curtain: true, cabinets: [], furniture: [] },
    environment: schemaVersion === 2 ? { lampInstances: [] } : {},
  }
}
