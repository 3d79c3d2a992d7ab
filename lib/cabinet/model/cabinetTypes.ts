/*
 * Defines the catalogue of cabinet types. Each entry gives its size in wall cells, its depth and
 * its margins to cabinet(), which derives the usable interior and the default shelf levels from
 * them, so these can't drift apart. The ids are taken from the table itself, and the table is then
 * exported under a read-only type. Placement uses the width and height, while the cabinet's
 * contents depend on the interior.
 */
import { CELL, LEVEL } from '@/lib/cabinet/model/grid'

/** A box in a cabinet's own frame: x along the wall, y up, z out of the wall. */
export interface InnerBox {
  /**
   * The left and right limits lie inside the side walls, so x0 is the thickness of one side, not
   * 0.
   */
  x0: number
  x1: number
  /**
   * Measured from the cabinet's bottom, legs and closed base included: y0 is 0.55 for combo, whose
   * lower part is closed.
   */
  y0: number
  y1: number
  /**
   * z0 is the front of the back panel. z1 ends behind the door, or at the full depth where no room
   * is kept for one.
   */
  z0: number
  z1: number
}

/** How a cabinet is drawn: features by name, a number where the feature has a measure. */
type CabinetArt = Readonly<Record<string, true | number>>

/**
 * Both settings are optional, and most types leave them out.
 */
interface Extras {
  /** No shelf may be added. */
  noShelves?: true
  /** Height from the bottom, in metres, up to which a pointer can grab the cabinet. */
  grabH?: number
}

export interface CabinetType extends Extras {
  name: string
  /** Width and height in wall cells. */
  w: number
  /**
   * Halves such as 1.5 are possible for both measures, in step with positions, which are multiples
   * of half a cell.
   */
  h: number
  /**
   * In metres, unlike `w` and `h`, and measured from the wall outwards.
   */
  depth: number
  /**
   * In metres as well, in the cabinet's own frame. It is derived from the size and the margins, so
   * change those instead.
   */
  inner: InnerBox
  shelfStyle: 'wood' | 'glass'
  /** Shelf levels of a newly placed cabinet, evenly spread over the interior. */
  defaultShelves: readonly number[]
  /**
   * Some numbers repeat a margin: the `base` of combo and drawerlow and the `table` of glasstable
   * equal their floor margin. Change both together, or the drawing no longer fits the interior.
   */
  art: CabinetArt
}

/** Thickness of the side walls, floor, top and back, and the depth kept free for a door. */
type Margins = readonly [side: number, floor: number, top: number, back: number, front: number]

/**
 * Panels of 18 mm all round and nothing kept free in front, for cabinets without a door.
 */
const STANDARD: Margins = [0.018, 0.018, 0.018, 0.018, 0]

/**
 * Builds one catalogue entry. All measures in the margins are metres, while `w` and `h` are cells
 * and are converted here. The five margins are told apart by position only, so swapping two of
 * them still compiles.
 */
function cabinet(
  name: string,
  w: number,
  h: number,
  depth: number,
  [side, floor, top, back, front]: Margins,
  shelfStyle: CabinetType['shelfStyle'],
  shelfCount: number,
  art: CabinetArt = {},
  extras: Extras = {},
): CabinetType {
  // Each margin is taken off its own side. For slidecase, 0.36 deep with 0.018 at the back and
  // 0.032 in front, z runs from 0.018 to 0.328.
  const inner = {
    x0: side,
    x1: w * CELL - side,
    y0: floor,
    y1: h * CELL - top,
    z0: back,
    z1: depth - front,
  }
  // n shelves split the interior into n + 1 equal gaps, and each height is rounded to the nearest
  // level. For grid4 the margins at floor and top are equal, so its one shelf lies exactly one
  // cell up, at level 8. The sideboard is as high, but its raised floor moves the middle up by
  // 0.06 m, to level 9. With a count of 0 the list is empty.
  const defaultShelves = Array.from({ length: shelfCount }, (_, i) =>
    Math.round((inner.y0 + ((inner.y1 - inner.y0) * (i + 1)) / (shelfCount + 1)) / LEVEL),
  )
  // Spreading the extras adds `noShelves` and `grabH` only where a type sets them; elsewhere the
  // keys are absent.
  return { name, w, h, depth, inner, shelfStyle, defaultShelves, art, ...extras }
}

/**
 * Left without a type annotation so that the exact ids can be read from it below. Where a cabinet
 * has legs, the floor margin includes them: the sideboard's 0.12 + 0.018 is legs plus panel, and
 * slimtower's 0.044 includes its 0.03. A change to sizes, margins or shelf counts can also alter
 * the grid and shelf range that SYNC_V1 must match, and the order of the entries counts in the
 * tests.
 */
const TYPES = {
  cube: cabinet('單格方櫃', 1, 1, 0.35, STANDARD, 'wood', 0),
  tall: cabinet('直立櫃', 1, 2, 0.35, STANDARD, 'wood', 0),
  wide: cabinet('橫櫃', 2, 1, 0.35, STANDARD, 'wood', 0),
  big: cabinet('大櫃', 2, 2, 0.35, STANDARD, 'wood', 0),
  grid4: cabinet('四格方櫃', 2, 2, 0.39, STANDARD, 'wood', 1, { divider: true }),
  glasstower: cabinet('玻璃高櫃', 1, 4, 0.37, [0.016, 0.02, 0.02, 0.014, 0.014], 'glass', 3, {
    glass: true,
  }),
  slimtower: cabinet('細框玻璃櫃', 1, 4, 0.32, [0.016, 0.044, 0.016, 0.016, 0.016], 'glass', 3, {
    glass: true,
    legs: 0.03,
  }),
  lowglass: cabinet('矮玻璃櫃', 1, 3, 0.3, [0.016, 0.044, 0.016, 0.016, 0.016], 'glass', 2, {
    glass: true,
    legs: 0.03,
  }),
  doorcase: cabinet('玻璃門書櫃', 1, 5, 0.3, [0.018, 0.018, 0.018, 0.018, 0.016], 'wood', 4, {
    glass: true,
  }),
  combo: cabinet('上展下藏櫃', 1.5, 4, 0.31, [0.018, 0.55, 0.018, 0.018, 0.014], 'glass', 2, {
    glass: true,
    base: 0.55,
  }),
  sideboard: cabinet(
    '寬型矮展櫃',
    3,
    2,
    0.4,
    [0.018, 0.12 + 0.018, 0.018, 0.018, 0.014],
    'glass',
    1,
    { glass: true, legs: 0.12 },
  ),
  slidecase: cabinet('滑門壁掛櫃', 2.5, 3, 0.36, [0.018, 0.018, 0.018, 0.018, 0.032], 'wood', 2, {
    glass: true,
    slide: true,
  }),
  wallbox: cabinet('壁掛壓克力盒', 1, 1, 0.2, [0.008, 0.008, 0.008, 0.01, 0.008], 'glass', 0, {
    glass: true,
  }),
  openrack: cabinet('開放層架', 2, 3, 0.3, [0.02, 0.018, 0.018, 0.02, 0.02], 'wood', 2, {
    open: true,
  }),
  floatshelf: cabinet(
    '懸浮層板',
    2.5,
    1,
    0.26,
    [0, 0.05, 0, 0, 0],
    'wood',
    0,
    { float: true },
    { noShelves: true, grabH: 0.15 },
  ),
  bridge: cabinet('橋式展示櫃', 3, 1, 0.3, [0.018, 0.018, 0.018, 0.018, 0.014], 'wood', 0, {
    glass: true,
  }),
  grid9: cabinet('九格方櫃', 3, 3, 0.35, STANDARD, 'wood', 2, { divider: 2 }),
  twinbox: cabinet('橫式雙格玻璃櫃', 2, 1, 0.3, [0.018, 0.018, 0.018, 0.018, 0.014], 'wood', 0, {
    glass: true,
    divider: 1,
  }),
  doubledoor: cabinet(
    '雙門玻璃高櫃',
    1.5,
    4,
    0.36,
    [0.018, 0.078, 0.018, 0.018, 0.016],
    'glass',
    3,
    { glass: true, doors: 2 },
  ),
  drawerlow: cabinet('抽屜矮展櫃', 2, 2, 0.38, [0.018, 0.3, 0.018, 0.018, 0], 'wood', 1, {
    base: 0.3,
    drawers: 3,
  }),
  acrylstack: cabinet('疊放壓克力展示盒', 1, 2, 0.3, [0.01, 0.02, 0.012, 0.01, 0.01], 'glass', 1, {
    glass: true,
    stack: true,
  }),
  lightbox: cabinet('燈箱展示櫃', 1, 3, 0.3, [0.018, 0.018, 0.018, 0.018, 0.014], 'glass', 2, {
    glass: true,
    led: true,
  }),
  cardcase: cabinet('卡牌細格櫃', 2, 3, 0.12, [0.018, 0.018, 0.018, 0.018, 0.012], 'wood', 5, {
    glass: true,
  }),
  ledgewall: cabinet(
    '長型壁掛層板',
    3,
    1,
    0.12,
    [0, 0.02, 0, 0.01, 0.012],
    'wood',
    0,
    { ledge: true },
    { noShelves: true },
  ),
  pegboard: cabinet('洞洞板牆架', 2, 2, 0.2, [0, 0.02, 0, 0.018, 0], 'wood', 1, { peg: true }),
  fabrikor: cabinet('黑框玻璃櫃', 1.5, 4, 0.45, [0.016, 0.02, 0.034, 0.016, 0.016], 'glass', 3, {
    glass: true,
  }),
  minifig: cabinet(
    '積木人偶凸點壁櫃',
    1,
    1.5,
    0.07,
    [0.008, 0.008, 0.008, 0.008, 0.01],
    'glass',
    7,
    { glass: true, studs: true },
  ),
  carmirror: cabinet(
    '小汽車鏡背壁櫃',
    1,
    1,
    0.09,
    [0.006, 0.006, 0.006, 0.006, 0.008],
    'glass',
    4,
    { glass: true, mirror: true },
  ),
  lockcase: cabinet(
    '上鎖壓克力壁櫃',
    1.5,
    2,
    0.11,
    [0.006, 0.006, 0.006, 0.006, 0.01],
    'glass',
    4,
    { glass: true, lock: true },
  ),
  framecase: cabinet(
    '畫框式淺展示框',
    1.5,
    1,
    0.06,
    [0.03, 0.03, 0.03, 0.008, 0.012],
    'wood',
    0,
    { glass: true, frame: true },
    { noShelves: true },
  ),
  steelboard: cabinet('磁吸鋼板壁板', 2, 2, 0.08, [0.02, 0.012, 0, 0.004, 0], 'glass', 3, {
    dark: true,
  }),
  glassbox: cabinet(
    '單門玻璃壁掛方櫃',
    1,
    1,
    0.35,
    [0.018, 0.018, 0.018, 0.018, 0.014],
    'wood',
    0,
    { glass: true },
  ),
  wallglass2: cabinet(
    '雙門玻璃壁掛長櫃',
    3,
    1.5,
    0.42,
    [0.018, 0.018, 0.018, 0.018, 0.014],
    'wood',
    1,
    { glass: true, doors: 2 },
  ),
  tensionrack: cabinet(
    '天地撐桿展示櫃',
    1.5,
    6,
    0.28,
    [0.018, 0.03, 0.03, 0.016, 0.016],
    'glass',
    6,
    { glass: true, poles: true },
  ),
  helmetcase: cabinet('鏡背深型方盒', 1, 1, 0.33, [0.006, 0.03, 0.006, 0.006, 0.008], 'glass', 0, {
    glass: true,
    mirror: true,
  }),
  shipcase: cabinet(
    '木底壓克力罩長盒',
    2,
    1,
    0.25,
    [0.016, 0.025, 0.156, 0.016, 0.016],
    'glass',
    0,
    { glass: true, body: 0.25 },
    { grabH: 0.25 },
  ),
  tvcase: cabinet(
    '長型電視櫃展示櫃',
    4.5,
    1,
    0.4,
    [0.018, 0.12 + 0.018, 0.018, 0.018, 0.014],
    'glass',
    0,
    { glass: true, legs: 0.12, divider: 2 },
  ),
  gridwall: cabinet('鐵線網格牆板', 1.5, 2, 0.14, [0, 0.006, 0, 0.024, 0], 'wood', 1, {
    grid: true,
  }),
  archshelf: cabinet('拱形壁架', 1.5, 2, 0.15, [0.018, 0.018, 0.3, 0.008, 0], 'wood', 2, {
    arch: true,
  }),
  boxgrid64: cabinet(
    '64 格小盒櫃',
    1.5,
    1.5,
    0.073,
    [0.018, 0.018, 0.018, 0.018, 0.016],
    'wood',
    0,
    { glass: true, grid8: true },
    { noShelves: true },
  ),
  slantcase: cabinet(
    '斜面前壁掛展示櫃',
    3,
    2.5,
    0.3,
    [0.018, 0.018, 0.018, 0.018, 0.152],
    'glass',
    3,
    { glass: true, slant: true },
  ),
  wireshelf: cabinet(
    '鋼線層架',
    2,
    1,
    0.35,
    [0.006, 0.006, 0.006, 0.006, 0.006],
    'wood',
    0,
    { wire: true },
    { noShelves: true },
  ),
  railcase: cabinet(
    '鐵道模型長型展示櫃',
    4.5,
    1.5,
    0.12,
    [0.018, 0.018, 0.018, 0.018, 0.032],
    'wood',
    4,
    { glass: true, slide: true },
  ),
  carbox12: cabinet(
    '雙欄 12 車格壁櫃',
    1,
    1.5,
    0.077,
    [0.006, 0.006, 0.006, 0.006, 0.01],
    'glass',
    5,
    { glass: true, divider: 1 },
  ),
  railshelf: cabinet('軌道托架層架', 2, 2, 0.25, [0, 0.02, 0, 0.012, 0], 'wood', 3, {
    rails: true,
  }),
  hangglass: cabinet('懸吊式玻璃層架', 2, 2, 0.25, [0.052, 0.028, 0.02, 0.046, 0.046], 'glass', 3, {
    cables: true,
  }),
  corkframe: cabinet(
    '徽章軟木展示框',
    1.5,
    1.5,
    0.05,
    [0.03, 0.03, 0.03, 0.008, 0.012],
    'wood',
    0,
    { frame: true, glass: true, dark: true },
    { noShelves: true },
  ),
  glasstable: cabinet('玻璃頂展示桌', 2, 1.5, 0.45, [0.02, 0.318, 0.02, 0.02, 0.02], 'glass', 1, {
    glass: true,
    table: 0.318,
  }),
}

/**
 * A new entry in the table extends this union by itself, and a misspelt id fails to compile.
 */
export type CabinetTypeId = keyof typeof TYPES

/**
 * The wider type gives every entry the same optional fields, so `noShelves` can be read from any
 * of them. It is read-only for the compiler alone; at run time this is the same object as TYPES,
 * shared by all layouts.
 */
export const CABINET_TYPES: Readonly<Record<CabinetTypeId, CabinetType>> = TYPES
