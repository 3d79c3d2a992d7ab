import { own } from '@/lib/cabinet/model/ownKeys'

export interface FurnitureType {
  name: string
  /** On the floor, on top of a floor item, flat on the floor, or hung on a wall. */
  kind: 'floor' | 'top' | 'rug' | 'wall'
  cat: 'table' | 'chair' | 'bed' | 'lamp' | 'rug' | 'wall' | 'other'
  /** Width, depth and height in metres. Wall items: along the wall, out of it and up. */
  w: number
  d: number
  h: number
  /** Height of the surface on which "top" items stand. */
  top?: number
  /** Has a round footprint, and can't be rotated. */
  round?: true
  light?: { bulb: readonly [number, number, number] }
  /** Shows a picture of the member's own and takes its shape from it. */
  custom?: true
  frame?: true
  /** For picture items: the limits of the longer side, and its default. */
  range?: readonly [number, number]
  defaultLong?: number
  seed?: number
}

// Stored rooms rely on these ids and kinds: add types, but never change the kind of one.
const TYPES = {
  bed: { name: '雙人床', kind: 'floor', cat: 'bed', w: 1.44, d: 2.06, h: 0.92 },
  nightstand: { name: '床頭櫃', kind: 'floor', cat: 'other', w: 0.42, d: 0.43, h: 0.5, top: 0.5 },
  desk: { name: '書桌', kind: 'floor', cat: 'table', w: 0.62, d: 1.4, h: 0.75, top: 0.75 },
  chair: { name: '辦公椅', kind: 'floor', cat: 'chair', w: 0.5, d: 0.5, h: 0.96 },
  bench: { name: '矮長凳', kind: 'floor', cat: 'chair', w: 1.2, d: 0.4, h: 0.46 },
  plant: { name: '落地盆栽', kind: 'floor', cat: 'other', w: 0.6, d: 0.6, h: 1.36, round: true },
  sofa: { name: '單人沙發', kind: 'floor', cat: 'bed', w: 0.8, d: 0.82, h: 0.78 },
  sidetable: {
    name: '圓邊桌',
    kind: 'floor',
    cat: 'table',
    w: 0.45,
    d: 0.45,
    h: 0.52,
    top: 0.52,
    round: true,
  },
  floorlamp: {
    name: '落地燈',
    kind: 'floor',
    cat: 'lamp',
    w: 0.36,
    d: 0.36,
    h: 1.6,
    round: true,
    light: { bulb: [0, 1.44, 0] },
  },
  diningtable: {
    name: '長方餐桌',
    kind: 'floor',
    cat: 'table',
    w: 1.6,
    d: 0.9,
    h: 0.75,
    top: 0.75,
  },
  roundtable: {
    name: '圓餐桌',
    kind: 'floor',
    cat: 'table',
    w: 1,
    d: 1,
    h: 0.74,
    top: 0.74,
    round: true,
  },
  coffeetable: { name: '茶几', kind: 'floor', cat: 'table', w: 1.1, d: 0.6, h: 0.42, top: 0.42 },
  workbench: { name: '模型工作台', kind: 'floor', cat: 'table', w: 1.4, d: 0.7, h: 0.9, top: 0.9 },
  pcdesk: { name: '電腦桌', kind: 'floor', cat: 'table', w: 1.2, d: 0.6, h: 1.22, top: 0.75 },
  bartable: {
    name: '高腳吧檯桌',
    kind: 'floor',
    cat: 'table',
    w: 0.6,
    d: 0.6,
    h: 1.05,
    top: 1.05,
    round: true,
  },
  diningchair: { name: '餐椅', kind: 'floor', cat: 'chair', w: 0.44, d: 0.5, h: 0.86 },
  officechair: { name: '高背辦公椅', kind: 'floor', cat: 'chair', w: 0.64, d: 0.64, h: 1.16 },
  armchair: { name: '扶手椅', kind: 'floor', cat: 'chair', w: 0.7, d: 0.74, h: 0.84 },
  barstool: { name: '高腳凳', kind: 'floor', cat: 'chair', w: 0.4, d: 0.4, h: 0.76, round: true },
  roundstool: { name: '圓凳', kind: 'floor', cat: 'chair', w: 0.36, d: 0.36, h: 0.45, round: true },
  parkbench: { name: '靠背長椅', kind: 'floor', cat: 'chair', w: 1.4, d: 0.56, h: 0.84 },
  loveseat: { name: '雙人沙發', kind: 'floor', cat: 'bed', w: 1.5, d: 0.84, h: 0.8 },
  beanbag: { name: '懶骨頭', kind: 'floor', cat: 'bed', w: 0.8, d: 0.8, h: 0.72, round: true },
  tvstand: { name: '電視矮櫃', kind: 'floor', cat: 'other', w: 1.6, d: 0.42, h: 0.5, top: 0.5 },
  coatrack: { name: '衣帽架', kind: 'floor', cat: 'other', w: 0.46, d: 0.46, h: 1.76, round: true },
  floormirror: { name: '立鏡', kind: 'floor', cat: 'other', w: 0.56, d: 0.4, h: 1.66 },
  tablelamp: {
    name: '檯燈',
    kind: 'top',
    cat: 'lamp',
    w: 0.24,
    d: 0.24,
    h: 0.42,
    round: true,
    light: { bulb: [0, 0.3, 0] },
  },
  desklamp: {
    name: '桌燈',
    kind: 'top',
    cat: 'lamp',
    w: 0.16,
    d: 0.16,
    h: 0.46,
    round: true,
    light: { bulb: [0.03, 0.36, 0] },
  },
  rug_diamond: { name: '菱格地毯', kind: 'rug', cat: 'rug', w: 1.7, d: 1.54, h: 0.012 },
  rug_stripe: { name: '織紋條紋地毯', kind: 'rug', cat: 'rug', w: 1.6, d: 1.9, h: 0.012 },
  rug_round: { name: '圓形地毯', kind: 'rug', cat: 'rug', w: 2.1, d: 2.1, h: 0.012, round: true },
  custom_rug: {
    name: '自訂地毯',
    kind: 'rug',
    cat: 'rug',
    w: 1.6,
    d: 1.6,
    h: 0.012,
    custom: true,
    range: [0.6, 3.6],
    defaultLong: 1.6,
  },
  art_a: { name: '直幅掛畫', kind: 'wall', cat: 'wall', w: 0.51, d: 0.03, h: 0.67, seed: 301 },
  art_b: { name: '大幅掛畫', kind: 'wall', cat: 'wall', w: 0.63, d: 0.03, h: 0.79, seed: 302 },
  plantshelf: { name: '植栽層板', kind: 'wall', cat: 'wall', w: 0.58, d: 0.22, h: 1.3 },
  pegboard: { name: '洞洞板', kind: 'wall', cat: 'wall', w: 1, d: 0.04, h: 0.76 },
  wallclock: { name: '掛鐘', kind: 'wall', cat: 'wall', w: 0.36, d: 0.05, h: 0.36 },
  wallshelf: { name: '壁掛層板', kind: 'wall', cat: 'wall', w: 0.8, d: 0.22, h: 0.2 },
  custom_art: {
    name: '自訂掛畫',
    kind: 'wall',
    cat: 'wall',
    w: 0.6,
    d: 0.035,
    h: 0.6,
    custom: true,
    frame: true,
    range: [0.2, 2.4],
    defaultLong: 0.6,
  },
  custom_poster: {
    name: '自訂海報',
    kind: 'wall',
    cat: 'wall',
    w: 0.6,
    d: 0.006,
    h: 0.6,
    custom: true,
    range: [0.2, 2.4],
    defaultLong: 0.6,
  },
} as const satisfies Record<string, FurnitureType>

export type FurnitureTypeId = keyof typeof TYPES

export const FURNITURE_TYPES: Readonly<Record<FurnitureTypeId, FurnitureType>> = TYPES

/** The palette's categories with their labels, in order. */
export const FURN_CATS = [
  ['table', '桌子'],
  ['chair', '椅子'],
  ['bed', '床與沙發'],
  ['lamp', '燈'],
  ['rug', '地毯'],
  ['wall', '掛牆'],
  ['other', '其他'],
] as const

/** The minimum for the shorter side of a picture item, in metres. */
export const CUSTOM_MIN_SHORT = 0.05

/** Prefix of the palette's tools for furniture, followed by the type. */
export const FURN_PREFIX = 'furn:'

/** Furniture turns in steps of this many degrees. */
export const FURN_ROT_STEP = 15

export const isFurnitureType = (value: unknown): value is FurnitureTypeId =>
  own(FURNITURE_TYPES, value)

export const isCustomFurniture = (value: unknown) =>
  isFurnitureType(value) && FURNITURE_TYPES[value].custom === true

export const isLampFurniture = (type: unknown) =>
  isFurnitureType(type) && FURNITURE_TYPES[type].light !== undefined

export const furnToolId = (type: string) => FURN_PREFIX + type

export function furnTypeOfTool(toolId: unknown): FurnitureTypeId | null {
  if (typeof toolId !== 'string' || !toolId.startsWith(FURN_PREFIX)) return null
  const type = toolId.slice(FURN_PREFIX.length)
  return isFurnitureType(type) ? type : null
}
