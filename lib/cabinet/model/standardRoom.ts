import type { Box, WorldBox } from '@/lib/cabinet/model/boxes'
import type { RoomWall } from '@/lib/cabinet/model/roomWalls'
import type { BlockedCell } from '@/lib/cabinet/model/wallBlocks'

/**
 * Constants of the default room, for pages that draw it without asking for its rules. The placement
 * rules themselves are always derived from the current room.
 */
export const WALL_COLS = 12
export const WALL_ROWS = 6

export const STD_WALLS: Readonly<
  Record<string, Pick<RoomWall, 'id' | 'name' | 'cols' | 'origin' | 'rot' | 'c' | 's'>>
> = {
  front: {
    id: 'front',
    name: '窗牆',
    cols: WALL_COLS,
    origin: { x: 0, y: 0, z: 0 },
    rot: 0,
    c: 1,
    s: 0,
  },
  right: {
    id: 'right',
    name: '右牆',
    cols: 10,
    origin: { x: 2.4, y: 0, z: 2 },
    rot: -Math.PI / 2,
    c: 0,
    s: -1,
  },
  back: {
    id: 'back',
    name: '後牆',
    cols: WALL_COLS,
    origin: { x: 0, y: 0, z: 4 },
    rot: Math.PI,
    c: -1,
    s: 0,
  },
  left: {
    id: 'left',
    name: '左牆',
    cols: 10,
    origin: { x: -2.4, y: 0, z: 2 },
    rot: Math.PI / 2,
    c: 0,
    s: 1,
  },
}

/** The door on the right wall. */
export const DOOR = { z0: 2.72, z1: 3.62, h: 2.02, frame: 0.07 } as const

export const DOOR_BLOCK: BlockedCell = { c0: 6, c1: 10, r0: 0, r1: 6, label: '門' }

export const DOOR_OBSTACLE: WorldBox = {
  x0: 2.25,
  x1: 2.4,
  y0: 0,
  y1: 2.19,
  z0: 2.55,
  z1: 3.79,
  label: '門',
}

export const DOOR_CLEAR: Omit<Box, 'y0' | 'y1'> = { x0: 1.45, x1: 2.4, z0: 2.65, z1: 3.69 }

/** The cells of the window and its curtain, then those that only a hung curtain blocks. */
export const WINDOW_BLOCKED: readonly BlockedCell[] = [
  { c0: 0, c1: 7, r0: 2, r1: 6, label: '窗戶' },
  { c0: 0, c1: 1, r0: 0, r1: 2, label: '窗戶' },
  { c0: 6, c1: 7, r0: 0, r1: 2, label: '窗戶' },
]

export const CURTAIN_BLOCKED: readonly BlockedCell[] = WINDOW_BLOCKED.slice(1).map((block) => ({
  ...block,
  label: '窗簾',
}))

export const CURTAIN_OBSTACLES: readonly WorldBox[] = [
  { x0: -2.4, x1: -2, y0: 0.04, y1: 2.42, z0: 0.12, z1: 0.27, label: '窗簾' },
  { x0: 0, x1: 0.38, y0: 0.04, y1: 2.42, z0: 0.12, z1: 0.27, label: '窗簾' },
]
