/*
 * Finds what a hung curtain would run into, and hangs the curtain or takes it down. Both functions
 * enter the layout's room first, because the curtain strips and the blocked cells are read from
 * the current room's rules. Hanging runs the conflict search before it writes anything, so a
 * refusal leaves the curtain flag and the blocked cells as they were.
 */
import { boxesHit, type Box } from '@/lib/cabinet/model/boxes'
import { cabinetWorldBox } from '@/lib/cabinet/model/cabinetGeometry'
import { blockedConflicts } from '@/lib/cabinet/model/cabinetPlacement'
import { currentRules, enterRoom } from '@/lib/cabinet/model/currentRoom'
import { layoutBlocked, normBlocked } from '@/lib/cabinet/model/emptyLayout'
import { furnitureBox, furnitureOf, furnitureType } from '@/lib/cabinet/model/furnitureGeometry'
import { hangsOver } from '@/lib/cabinet/model/furniturePlacement'
import type { CabinetLayout, Verdict } from '@/lib/cabinet/model/layout'

export interface CurtainConflict {
  kind: 'cabinet' | 'furniture'
  id: string
}

/** What stands where a hung curtain would go. */
export function curtainConflicts(layout: CabinetLayout): CurtainConflict[] {
  enterRoom(layout)
  const { curtainBlocks, curtainObs } = currentRules()
  const meetsCurtain = (box: Box) => curtainObs.some((curtain) => boxesHit(curtain, box))
  // Only conflicts on walls with curtain strips count; those reported for other walls are dropped.
  const inStrips = new Set(
    blockedConflicts(layout, curtainBlocks)
      .filter(({ wall }) => curtainBlocks[wall]?.length)
      .map(({ id }) => id),
  )
  const overStrips = new Set(
    furnitureOf(layout)
      .filter(
        (item) =>
          furnitureType(item)?.kind === 'wall' &&
          curtainBlocks[item.wall ?? '']?.some((block) => hangsOver(item, block)),
      )
      .map(({ id }) => id),
  )
  const cabinet = (id: string): CurtainConflict => ({ kind: 'cabinet', id })
  const furniture = (id: string): CurtainConflict => ({ kind: 'furniture', id })
  // The sets keep an item that is in a strip and also meets a curtain box from being listed twice,
  // which would inflate the counts in setCurtainOn. Rugs may lie under a curtain.
  return [
    ...[...inStrips].map(cabinet),
    ...[...overStrips].map(furniture),
    ...layout.cabinets
      .filter((item) => !inStrips.has(item.id) && meetsCurtain(cabinetWorldBox(layout, item)))
      .map(({ id }) => cabinet(id)),
    ...furnitureOf(layout)
      .filter(
        (item) =>
          !overStrips.has(item.id) &&
          furnitureType(item)?.kind !== 'rug' &&
          meetsCurtain(furnitureBox(layout, item)),
      )
      .map(({ id }) => furniture(id)),
  ]
}

/** Hangs the curtain up or takes it down, and updates the wall cells that it blocks. */
export function setCurtainOn(layout: CabinetLayout, on: unknown): Verdict {
  enterRoom(layout)
  const hung = on !== false
  // A curtain that already hangs is not checked again.
  if (hung && layout.curtain === false) {
    const conflicts = curtainConflicts(layout)
    const cabinets = conflicts.filter(({ kind }) => kind === 'cabinet').length
    const furniture = conflicts.length - cabinets
    const list = [
      cabinets > 0 ? `${cabinets} 個櫃體` : '',
      furniture > 0 ? `${furniture} 件家具` : '',
    ].filter(Boolean)
    if (list.length > 0) return `窗簾的位置有 ${list.join('、')}，請先移開再裝回窗簾`
  }
  layout.curtain = hung
  // normBlocked resolves this record to the current room's own window cells, so the room must have
  // been entered by now.
  const blocked = normBlocked(layoutBlocked(hung))
  // Walls without window cells keep their lists.
  for (const [id, blocks] of Object.entries(currentRules().winBlocksOn)) {
    const wall = layout.walls[id]
    if (wall && blocks.length > 0) wall.blocked = blocked[id] ?? []
  }
  return true
}
