import { CABINET_TYPES, type CabinetTypeId } from '@/lib/cabinet/model/cabinetTypes'
import type { FurnitureTypeId } from '@/lib/cabinet/model/furnitureTypes'
import { CELL } from '@/lib/cabinet/model/grid'
import type { PartTypeId } from '@/lib/cabinet/model/partTypes'
import type { RoomSpec } from '@/lib/cabinet/model/roomPresets'
import type { FINISHES, WALL_COLORS, WALL_MATERIALS } from '@/lib/cabinet/model/surfaces'
import type { BlockedCell } from '@/lib/cabinet/model/wallBlocks'

/** Light settings; a value that equals its default is left out. */
export interface LightFields {
  brightness?: number
  kelvin?: number
}

/** Where a spot's head points: whole degrees from straight down, and around the vertical. */
export interface SpotAim {
  tilt: number
  azim: number
}

export interface LayoutPart extends LightFields {
  id: string
  type: PartTypeId
  /** What is below the part: 0 for the cabinet's floor, else the level of the shelf. */
  surface: number
  x: number
  z: number
  rot: number
  /** The part on whose top this one stands. */
  on?: string
  /** Photo, width and height of a standee. */
  asset?: string
  pw?: number
  ph?: number
  /** Spots with one head have `aim`. Others have `aims`, with one entry per head. */
  aim?: SpotAim
  aims?: (SpotAim | null)[]
}

export interface LayoutCabinet extends LightFields {
  id: string
  type: CabinetTypeId
  wall: string
  col: number
  row: number
  finish: keyof typeof FINISHES
  shelves: number[]
  parts: LayoutPart[]
  open?: true
}

export interface FurnitureFields {
  type: FurnitureTypeId
  /** Set for wall items. Their x is the middle along the wall, and y the height of the bottom. */
  wall?: string
  x: number
  y?: number
  z?: number
  rot?: number
  /** Set on the mezzanine only. */
  level?: number
  /** Picture and size of a picture item. */
  asset?: string
  w?: number
  h?: number
  d?: number
}

export interface LayoutFurniture extends FurnitureFields, LightFields {
  id: string
}

export interface PatchFields {
  wall: string
  /** Middle along the wall and bottom edge. */
  x: number
  y: number
  w: number
  h: number
  /** A photo with its fit, or paint on a material. */
  asset?: string
  fit?: 'cover' | 'stretch'
  material?: keyof typeof WALL_MATERIALS
  color?: keyof typeof WALL_COLORS
}

export interface WallPatch extends PatchFields {
  id: string
}

export interface LayoutWall {
  cols: number
  rows: number
  blocked: BlockedCell[]
}

export interface CabinetLayout {
  version: 4
  curtain: boolean
  walls: Record<string, LayoutWall>
  cabinets: LayoutCabinet[]
  furniture: LayoutFurniture[]
  /** Later patches lie on top of earlier ones. A stored layout leaves out an empty list. */
  patches?: WallPatch[]
  /** Left out for the default room. */
  room?: RoomSpec
}

export type Refusal = { ok: false; reason: string }
export type Outcome<T> = ({ ok: true } & T) | Refusal

/** The result of a placement rule: true, or the reason for the refusal, which the page shows. */
export type Verdict = true | string

export const refuse = (reason: string): Refusal => ({ ok: false, reason })

export const getCabinet = (layout: CabinetLayout, id: unknown): LayoutCabinet | null =>
  layout.cabinets.find((cabinet) => cabinet.id === id) ?? null

export function cabinetSize({ type }: Pick<LayoutCabinet, 'type'>) {
  const { w, h } = CABINET_TYPES[type]
  return { W: w * CELL, H: h * CELL }
}

export const cabinetDepth = ({ type }: Pick<LayoutCabinet, 'type'>) => CABINET_TYPES[type].depth

export const cabinetInner = ({ type }: Pick<LayoutCabinet, 'type'>) => CABINET_TYPES[type].inner
