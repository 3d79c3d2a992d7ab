/*
 * Answers which cells of a wall cabinets can't use, and how large the wall is. Rectangles of cells
 * are half-open, so the cell at `col` runs from `col` to `col + 1`.
 */
import { hasRoof, wallTopOver } from '@/lib/cabinet/model/ceilings'
import { frameOf, wallOf } from '@/lib/cabinet/model/currentRoom'
import { CELL } from '@/lib/cabinet/model/grid'
import type { CabinetLayout } from '@/lib/cabinet/model/layout'
import { overlap } from '@/lib/cabinet/model/numbers'
import type { BlockedCell } from '@/lib/cabinet/model/wallBlocks'

/**
 * Blocks must overlap in columns and in rows; sharing just one of them is not a hit.
 */
const covers = (block: BlockedCell, c0: number, c1: number, r0: number, r1: number) =>
  overlap(c0, c1, block.c0, block.c1) && overlap(r0, r1, block.r0, block.r1)

/** The first block that overlaps a rectangle of cells. */
export const firstBlock = (
  blocks: readonly BlockedCell[],
  c0: number,
  c1: number,
  r0: number,
  r1: number,
): BlockedCell | null => blocks.find((block) => covers(block, c0, c1, r0, r1)) ?? null

export const blockedHit = (
  layout: CabinetLayout,
  c0: number,
  c1: number,
  r0: number,
  r1: number,
  wall: string = 'front',
) => firstBlock(wallOf(layout, wall).blocked, c0, c1, r0, r1)

export const wallWidth = (layout: CabinetLayout, wall: string = 'front') =>
  wallOf(layout, wall).cols * CELL

export const wallHeight = (layout: CabinetLayout, wall: string = 'front') =>
  wallOf(layout, wall).rows * CELL

/** Whether a cell can't be used by cabinets, because it is blocked or cut by the roof. */
export function isBlockedCell(
  layout: CabinetLayout,
  col: number,
  row: number,
  wall: string = 'front',
): boolean {
  if (blockedHit(layout, col, col + 1, row, row + 1, wall)) return true
  // Neither hasRoof() nor frameOf() is given the layout, so its room has to be the current one by
  // now.
  if (!hasRoof()) return false
  const half = wallWidth(layout, wall) / 2
  // Wall positions count from the middle: with 12 columns, column 0 runs from -6 to -5 cells.
  const top = wallTopOver(frameOf(wall).id, col * CELL - half, (col + 1) * CELL - half)
  // The cell's upper edge decides, and the tolerance keeps a cell that ends exactly at the roof
  // usable.
  return (row + 1) * CELL > top + 0.000001
}
