/*
 * Turns a cabinet's grid position into boxes in metres. The origin within the wall and the bounds
 * in the cabinet's own frame are added together, and wallBoxToWorld() then carries the sum into
 * the room, where boxes from different walls can be compared.
 */
import type { Box, Point3 } from '@/lib/cabinet/model/boxes'
import { wallOf } from '@/lib/cabinet/model/currentRoom'
import { CELL } from '@/lib/cabinet/model/grid'
import {
  cabinetDepth,
  cabinetSize,
  type CabinetLayout,
  type LayoutCabinet,
} from '@/lib/cabinet/model/layout'
import { wallBoxToWorld } from '@/lib/cabinet/model/wallFrames'

type Spot = Pick<LayoutCabinet, 'type' | 'wall' | 'col' | 'row'>

/** A cabinet's bottom corner nearest to the wall's start, in the wall's frame. */
export const cabinetOrigin = (
  layout: CabinetLayout,
  { wall, col, row }: Pick<LayoutCabinet, 'wall' | 'col' | 'row'>,
): Point3 => ({
  x: col * CELL - (wallOf(layout, wall).cols * CELL) / 2,
  y: row * CELL,
  z: 0,
})

/** The whole cabinet in its own frame. */
export function cabinetBounds(cabinet: Pick<LayoutCabinet, 'type'>): Box {
  const { W, H } = cabinetSize(cabinet)
  return { x0: 0, x1: W, y0: 0, y1: H, z0: 0, z1: cabinetDepth(cabinet) }
}

export function cabinetWorldBox(layout: CabinetLayout, cabinet: Spot): Box {
  // The wall's frame has x = 0 at its middle: on 12 columns, column 0 starts at -6 cells and
  // column 6 at 0.
  const { x, y } = cabinetOrigin(layout, cabinet)
  const { x1, y1, z1 } = cabinetBounds(cabinet)
  return wallBoxToWorld(cabinet.wall, { x0: x, x1: x + x1, y0: y, y1: y + y1, z0: 0, z1 })
}
