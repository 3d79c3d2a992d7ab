/** A named colour of cabinets, walls or curtains. */
interface Painted {
  name: string
  color: string
}

/**
 * `tile` has to be a readonly pair because the tables are `as const`, which makes their arrays
 * readonly; a mutable pair would be rejected by `satisfies`. The entries below run from 0.32 to 1
 * in roughness and from 0.25 to 3 in bump.
 */
interface Textured {
  name: string
  tile: readonly [number, number]
  roughness: number
  bump: number
}

/**
 * `satisfies` checks each entry without widening it, so `keyof typeof FINISHES` stays the exact
 * union of keys; a type annotation with Record would turn it into plain `string`.
 */
export const FINISHES = {
  white: { name: '白', color: '#f2f0eb' },
  wood: { name: '淺木', color: '#c9a374' },
  walnut: { name: '深木', color: '#6b4a32' },
  black: { name: '黑', color: '#2b2b2e' },
  grey: { name: '霧灰', color: '#a7a9ab' },
  cream: { name: '奶油白', color: '#ece2cc' },
  haze: { name: '霧藍', color: '#8a9fb2' },
  forest: { name: '墨綠', color: '#2f4a3d' },
  wine: { name: '酒紅', color: '#6e2a33' },
  oak: { name: '橡木', color: '#cfa66e' },
  ash: { name: '梣木灰', color: '#b3aca1' },
  blackwalnut: { name: '黑胡桃', color: '#4a3527' },
  alu: { name: '拉絲鋁', color: '#c5c8cc' },
  gunmetal: { name: '槍灰', color: '#50535a' },
} as const satisfies Record<string, Painted>

/**
 * The keys are separate from those of the other tables, even where the names agree: 霧藍 is `mist`
 * here, `haze` among the finishes and `dusk` among the curtains, each with its own colour. Look a
 * colour up by table and key, not by its name.
 */
export const WALL_COLORS = {
  warm: { name: '暖白', color: '#ebe7df' },
  sage: { name: '鼠尾草綠', color: '#a3ab9a' },
  mist: { name: '霧藍', color: '#9fb0bd' },
  milktea: { name: '奶茶', color: '#d6c4ab' },
  charcoal: { name: '炭灰', color: '#4a4d52' },
  linen: { name: '亞麻白', color: '#f1ece2' },
  sand: { name: '砂岩', color: '#cdb996' },
  terracotta: { name: '陶土', color: '#b8765d' },
  blush: { name: '乾燥玫瑰', color: '#c7a29a' },
  olive: { name: '橄欖', color: '#7f805d' },
  navy: { name: '深海藍', color: '#3e4c5f' },
} as const satisfies Record<string, Painted>

/**
 * Has to remain a key of WALL_COLORS. Its type is the literal 'warm', so it can index the table
 * without a cast.
 */
export const DEFAULT_WALL = 'warm'

/**
 * `concrete` is also a key of FLOOR_TYPES, with another tile, roughness and bump, so a key means
 * nothing without its table.
 */
export const WALL_MATERIALS = {
  latex: { name: '乳膠漆', tile: [1, 1], roughness: 0.94, bump: 0.4 },
  concrete: { name: '清水模', tile: [1.2, 0.6], roughness: 0.86, bump: 1.2 },
  brick: { name: '磚牆', tile: [0.96, 0.6], roughness: 0.92, bump: 2.4 },
  slat: { name: '木格柵', tile: [0.44, 1], roughness: 0.7, bump: 3 },
  stripe: { name: '細條紋壁紙', tile: [0.48, 0.48], roughness: 0.82, bump: 0.35 },
} as const satisfies Record<string, Textured>

export const DEFAULT_WALL_MATERIAL = 'latex'

/**
 * Lamps have neither a colour nor a texture here, so the constraint asks only for a name.
 */
export const LAMP_TYPES = {
  track: { name: '軌道投射燈' },
  recessed: { name: '嵌燈' },
  pendant: { name: '吊燈' },
  ceiling: { name: '吸頂燈' },
  linear: { name: '線形燈' },
} as const satisfies Record<string, { name: string }>

export const DEFAULT_LAMP = 'track'

export const FLOOR_TYPES = {
  oak: { name: '橡木地板', tile: [1.12, 1.12], roughness: 1, bump: 0.5 },
  lightwood: { name: '淺色木', tile: [1.12, 1.12], roughness: 0.85, bump: 0.45 },
  walnut: { name: '深色胡桃', tile: [1.12, 1.12], roughness: 0.75, bump: 0.5 },
  herringbone: { name: '人字拼', tile: [0.84, 0.84], roughness: 0.8, bump: 0.6 },
  tile: { name: '灰色磁磚', tile: [1.2, 1.2], roughness: 0.32, bump: 0.6 },
  terrazzo: { name: '磨石子', tile: [1, 1], roughness: 0.42, bump: 0.25 },
  concrete: { name: '清水模水泥', tile: [1.6, 1.6], roughness: 0.95, bump: 0.8 },
} as const satisfies Record<string, Textured>

export const DEFAULT_FLOOR = 'oak'

export const CURTAIN_COLORS = {
  linen: { name: '亞麻白', color: '#f2ece0' },
  oat: { name: '燕麥', color: '#ddd0b8' },
  grey: { name: '淺灰', color: '#c9c9c6' },
  sage: { name: '灰綠', color: '#a9b5a0' },
  dusk: { name: '霧藍', color: '#93a3b5' },
  rose: { name: '乾燥玫瑰', color: '#d3aea6' },
  charcoal: { name: '炭灰', color: '#55585c' },
} as const satisfies Record<string, Painted>

export const DEFAULT_CURTAIN = 'linen'
