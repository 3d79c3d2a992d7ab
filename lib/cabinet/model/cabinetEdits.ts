/*
 * Changes or removes cabinets and shelves that are already in a layout, and replaces the blocked
 * cells of its walls. The edits work on the given layout in place. Those that can be refused
 * finish their checks before the first write, so a refusal leaves the layout as it was and carries
 * the reason as text.
 */
import { canPlaceCabinet } from '@/lib/cabinet/model/cabinetPlacement'
import { cabWall, enterRoom } from '@/lib/cabinet/model/currentRoom'
import { normBlocked, type BlockedInput } from '@/lib/cabinet/model/emptyLayout'
import {
  getCabinet,
  refuse,
  type CabinetLayout,
  type LayoutCabinet,
  type Outcome,
} from '@/lib/cabinet/model/layout'
import { own } from '@/lib/cabinet/model/ownKeys'
import { FINISHES } from '@/lib/cabinet/model/surfaces'

type CabinetOutcome = Outcome<{ cabinet: LayoutCabinet }>

const MISSING = '找不到櫃體'

/** Moves a cabinet along its own wall. */
export function moveCabinet(
  layout: CabinetLayout,
  id: unknown,
  col: number,
  row: number,
): CabinetOutcome {
  const cabinet = getCabinet(layout, id)
  if (!cabinet) return refuse(MISSING)
  // cabWall() and the placement check depend on the current room, so the layout's room has to be
  // entered first.
  enterRoom(layout)
  const { type, finish } = cabinet
  // The cabinet's own id is passed as the one to ignore; otherwise a move by half a cell would
  // collide with its old place.
  const verdict = canPlaceCabinet(layout, type, col, row, finish, cabinet.id, cabWall(cabinet))
  if (verdict !== true) return refuse(verdict)
  // Adding 0 turns -0, which passes the range check, into plain 0.
  cabinet.col = col + 0
  cabinet.row = row + 0
  return { ok: true, cabinet }
}

export function setCabinetOpen(layout: CabinetLayout, id: unknown, open: unknown): CabinetOutcome {
  const cabinet = getCabinet(layout, id)
  if (!cabinet) return refuse(MISSING)
  if (typeof open !== 'boolean') return refuse('open 必須是布林')
  // Only true is stored. A closed cabinet has no `open` key at all.
  if (open) cabinet.open = true
  else delete cabinet.open
  return { ok: true, cabinet }
}

export function setCabinetFinish(
  layout: CabinetLayout,
  id: unknown,
  finish: unknown,
): CabinetOutcome {
  const cabinet = getCabinet(layout, id)
  if (!cabinet) return refuse(MISSING)
  if (!own(FINISHES, finish)) return refuse('未知的外觀')
  cabinet.finish = finish
  return { ok: true, cabinet }
}

/** Removes a cabinet with everything in it. */
export function removeCabinet(
  layout: CabinetLayout,
  id: unknown,
): Outcome<{ cabinet: LayoutCabinet; removedItems: number }> {
  const cabinet = getCabinet(layout, id)
  if (!cabinet) return refuse(MISSING)
  // This relies on getCabinet() returning the object from the list itself: for a copy, indexOf()
  // would give -1 and splice() would take out the last cabinet.
  layout.cabinets.splice(layout.cabinets.indexOf(cabinet), 1)
  return { ok: true, cabinet, removedItems: cabinet.shelves.length + cabinet.parts.length }
}

/** Removes a shelf with everything on it. */
export function removeShelf(
  layout: CabinetLayout,
  id: unknown,
  level: number,
): Outcome<{ removedParts: number }> {
  const cabinet = getCabinet(layout, id)
  if (!cabinet) return refuse(MISSING)
  if (!cabinet.shelves.includes(level)) return refuse('該層位沒有層板')
  // Parts stacked on other parts carry the same surface level, so they go with the shelf too.
  const kept = cabinet.parts.filter(({ surface }) => surface !== level)
  const removedParts = cabinet.parts.length - kept.length
  cabinet.shelves = cabinet.shelves.filter((other) => other !== level)
  cabinet.parts = kept
  return { ok: true, removedParts }
}

export function setBlocked(layout: CabinetLayout, blocked: BlockedInput): CabinetLayout {
  enterRoom(layout)
  for (const [id, list] of Object.entries(normBlocked(blocked))) {
    // Ids that the layout has no wall for are skipped, and walls without a new list keep their old
    // one. Cabinets already standing on the cells stay; blockedConflicts() lists them.
    const wall = layout.walls[id]
    if (wall) wall.blocked = list
  }
  return layout
}
