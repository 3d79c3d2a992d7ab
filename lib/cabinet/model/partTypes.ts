/*
 * Holds the catalogue of parts and builds the table that other modules look them up in. The rows
 * are written by hand, with lengths in metres, and the type of valid ids is derived from their
 * keys. When the module loads, each id and row go through topsOf once, and the tops it returns are
 * added to a copy of the row. Placement, picking and lights then work from this one table,
 * directly or through the geometry helpers, so a changed number also affects parts that are
 * already stored in a layout.
 */
import { topsOf, type PartTop } from '@/lib/cabinet/model/hostTops'

/**
 * The light that a part gives off. Each spot row sets both `angle` and `penumbra` and no point row
 * does, but the type doesn't enforce this: a spot without them would still compile. An `angle` of
 * 0.5 is about 29 degrees, 0.7 about 40. `offset` is in the order x, y, z, and in a standing part
 * y counts up from the base, so it may exceed the part's height: glowbase is 0.041 high and has
 * its light at 0.05.
 */
interface PartLight {
  /**
   * Decides more than the shape of the beam: spots have heads that can be aimed, point lights have
   * none.
   */
  kind: 'point' | 'spot'
  /**
   * Red, green and blue in one number, two hex digits each: 0xffc890 is 255, 200 and 144, a warm
   * white.
   */
  color: number
  /**
   * The rows stay between 0.25 and 0.8, with the two strongest values on hung spots.
   */
  intensity: number
  /** Reach in metres. */
  distance: number
  /** Cone in radians and its soft edge, for spots. */
  angle?: number
  penumbra?: number
  /** Where the light sits in the part's own frame. */
  offset: readonly [number, number, number]
  /** Heads that are aimed one by one; one when absent. */
  heads?: number
}

/**
 * What is written by hand for a part. `w` runs along x, `d` along z and `h` upwards, all as full
 * sizes of the unturned part. Footprints work with halves, so step2 with 0.3 by 0.14 reaches 0.15
 * and 0.07 from its middle. `rot` and `round` are independent of each other: turntable is round
 * and can't be turned, lightpost is round and can, and figcase is neither round nor turnable.
 */
interface PartRow {
  /**
   * A label only. A stored part keeps the row's key as its `type`, so rewording the label leaves
   * layouts intact.
   */
  name: string
  w: number
  d: number
  h: number
  /** Whether the part may be turned. */
  rot: boolean
  /** The footprint keeps its size when the part turns. */
  round?: true
  /**
   * Splits height and depth into equal steps. With 2 steps, the height 0.1 and depth 0.14 of step2
   * give tops at 0.05 and 0.1, each 0.07 deep. Other tiered parts, such as arcstep and roundtier,
   * leave it out although they have several tops.
   */
  steps?: number
  /**
   * Absent for plain stands. It says nothing about carrying parts: spinlight is in the light group
   * and still has a top to put things on.
   */
  cat?: 'light' | 'photo'
  /** Hangs from the shelf above its surface, or from the cabinet's top. */
  mount?: 'top'
  /**
   * Set in exactly those rows whose `cat` is 'light'. The type doesn't tie the two together, so a
   * new row must set both.
   */
  light?: PartLight
}

/**
 * A row as the rest of the program sees it. `tops` is missing from PartRow on purpose of the check
 * below: a row that spelled out its own tops would be refused as having an unknown property, so
 * they can only come from topsOf.
 */
export interface PartType extends PartRow {
  tops?: readonly PartTop[]
}

/**
 * The keys are stored in layouts as part types, so a renamed or removed row makes canPlacePart
 * refuse the parts that used it. The order matters as well, since the tests expect spotlamp at
 * index 26 and standee at the end. A larger size can make a stored part invalid where it stands,
 * because placement is checked against the current row. For a standee, `pw` takes the place of `w`
 * in the footprint, while `d` still applies.
 */
const ROWS = {
  step2: { name: '二階展示架', w: 0.3, d: 0.14, h: 0.1, rot: true, steps: 2 },
  step3: { name: '三階展示架', w: 0.3, d: 0.21, h: 0.15, rot: true, steps: 3 },
  step4: { name: '四階展示架', w: 0.3, d: 0.28, h: 0.2, rot: true, steps: 4 },
  ubridge_s: { name: '小ㄇ型架', w: 0.12, d: 0.1, h: 0.076, rot: true },
  ubridge_l: { name: '大ㄇ型架', w: 0.25, d: 0.15, h: 0.1, rot: true },
  block: { name: '展示台', w: 0.12, d: 0.12, h: 0.06, rot: true },
  cube10: { name: '壓克力方塊', w: 0.1, d: 0.1, h: 0.1, rot: true },
  cube15: { name: '大壓克力方塊', w: 0.15, d: 0.15, h: 0.15, rot: true },
  plate: { name: '壓克力墊板', w: 0.13, d: 0.09, h: 0.01, rot: true },
  turntable: { name: '旋轉展示台', w: 0.255, d: 0.255, h: 0.03, rot: false, round: true },
  mirror: { name: '鏡面底座', w: 0.25, d: 0.15, h: 0.01, rot: true },
  figcase: { name: '展示罩', w: 0.2, d: 0.2, h: 0.14, rot: false },
  carcase: { name: '車模展示盒', w: 0.24, d: 0.13, h: 0.11, rot: true },
  stagestand: { name: '人偶支架', w: 0.09, d: 0.09, h: 0.17, rot: true, round: true },
  backdrop: { name: '背景板', w: 0.34, d: 0.004, h: 0.25, rot: true },
  step5: { name: '五階展示架', w: 0.3, d: 0.35, h: 0.25, rot: true, steps: 5 },
  arcstep: { name: '弧形階梯架', w: 0.3, d: 0.15, h: 0.09, rot: true },
  roundtier: { name: '圓形多層台', w: 0.2, d: 0.2, h: 0.09, rot: false, round: true },
  hexbase: { name: '六角底座', w: 0.121, d: 0.14, h: 0.025, rot: true },
  cloche: { name: '透明圓柱罩', w: 0.12, d: 0.12, h: 0.2, rot: false, round: true },
  cardstand: { name: '卡牌立架', w: 0.1, d: 0.06, h: 0.14, rot: true },
  slantstand: { name: '斜面展示架', w: 0.25, d: 0.14, h: 0.085, rot: true },
  grassbase: { name: '草地情景台', w: 0.26, d: 0.2, h: 0.031, rot: true },
  roadbase: { name: '柏油情景台', w: 0.26, d: 0.2, h: 0.031, rot: true },
  robostand: { name: '機器人支架', w: 0.16, d: 0.12, h: 0.2, rot: true },
  nameplate: { name: '名牌座', w: 0.09, d: 0.04, h: 0.036, rot: true },
  spotlamp: {
    name: '迷你聚光燈',
    w: 0.08,
    d: 0.08,
    h: 0.08,
    rot: true,
    round: true,
    cat: 'light',
    light: {
      kind: 'spot',
      color: 0xffc890,
      intensity: 0.6,
      distance: 0.7,
      angle: 0.5,
      penumbra: 0.5,
      offset: [0.004, 0.048, 0],
    },
  },
  cornerstep: { name: '角落三角階梯', w: 0.24, d: 0.24, h: 0.1, rot: true },
  floatacrylic: { name: '懸空壓克力層架', w: 0.22, d: 0.12, h: 0.14, rot: true },
  easel: { name: '斜托板架', w: 0.146, d: 0.12, h: 0.17, rot: true },
  lbracket: { name: 'L 形隔板書擋', w: 0.22, d: 0.1, h: 0.15, rot: true },
  ringbase: { name: '斜邊圓環球座', w: 0.09, d: 0.09, h: 0.032, rot: false, round: true },
  tripod3: { name: '三叉球座', w: 0.07, d: 0.07, h: 0.03, rot: true, round: true },
  petalstand: { name: '花瓣球座', w: 0.15, d: 0.15, h: 0.08, rot: true },
  longbase: { name: '長形展示底座', w: 0.318, d: 0.169, h: 0.02, rot: true },
  planestand: { name: '飛機立柱架', w: 0.15, d: 0.1, h: 0.13, rot: true },
  triopost: { name: '圓底三立柱架', w: 0.2, d: 0.2, h: 0.135, rot: true, round: true },
  shipcradle: { name: '船模雙托架', w: 0.39, d: 0.145, h: 0.09, rot: true },
  conestand: { name: '圓錐小台座', w: 0.06, d: 0.06, h: 0.08, rot: true, round: true },
  thickriser: { name: '擋邊厚墊高台', w: 0.2, d: 0.15, h: 0.018, rot: true },
  weaponbase: { name: '武器展示底座', w: 0.15, d: 0.08, h: 0.045, rot: true },
  baseplate: { name: '積木底板', w: 0.128, d: 0.128, h: 0.005, rot: true },
  ringtower: { name: '圓環三層小塔', w: 0.1, d: 0.1, h: 0.08, rot: false, round: true },
  riserset: { name: '漸高方塊墊高組', w: 0.27, d: 0.06, h: 0.08, rot: true },
  aeasel: { name: 'A 字三腳小畫架', w: 0.15, d: 0.15, h: 0.25, rot: true },
  columnstand: { name: '羅馬柱型像座', w: 0.15, d: 0.15, h: 0.3, rot: true },
  woodsteps: { name: '漸縮階梯木條組', w: 0.305, d: 0.2, h: 0.08, rot: true },
  slotcase: { name: '溝槽底座加罩', w: 0.11, d: 0.09, h: 0.07, rot: true },
  scrollriser: { name: '卷軸形墊高台', w: 0.3, d: 0.14, h: 0.06, rot: true },
  bookeasel: { name: '帶唇書架式展示架', w: 0.15, d: 0.12, h: 0.18, rot: true },
  flexarm: { name: '單臂可動支架底座', w: 0.08, d: 0.08, h: 0.12, rot: true, round: true },
  uprightback: { name: '直立背靠板', w: 0.3, d: 0.15, h: 0.3, rot: true },
  nestbridge: { name: '三件式巢狀ㄇ型架組', w: 0.24, d: 0.12, h: 0.09, rot: true },
  cylset: { name: '圓柱墊高組', w: 0.2, d: 0.06, h: 0.1, rot: true },
  arcwall: { name: '弧形背景牆', w: 0.3, d: 0.1, h: 0.25, rot: true },
  domecover: { name: '透明圓頂罩', w: 0.12, d: 0.12, h: 0.075, rot: false, round: true },
  rampstand: { name: '車模斜坡展示台', w: 0.24, d: 0.12, h: 0.05, rot: true },
  railseg: { name: '軌道段展示座', w: 0.26, d: 0.12, h: 0.02, rot: true },
  minitable: { name: '迷你展示桌', w: 0.15, d: 0.1, h: 0.08, rot: true },
  hangarrack: { name: '格納庫架', w: 0.3, d: 0.15, h: 0.2, rot: true },
  hangerrack: { name: '吊飾架', w: 0.2, d: 0.06, h: 0.22, rot: true },
  chairstand: { name: '椅型壓克力座', w: 0.08, d: 0.09, h: 0.1, rot: true },
  lightbar: {
    name: '層板下薄型燈條',
    w: 0.3,
    d: 0.03,
    h: 0.02,
    rot: true,
    cat: 'light',
    mount: 'top',
    light: { kind: 'point', color: 0xffc890, intensity: 0.5, distance: 0.8, offset: [0, 0, 0] },
  },
  tubebar: {
    name: '櫃頂直管燈',
    w: 0.3,
    d: 0.03,
    h: 0.03,
    rot: true,
    cat: 'light',
    mount: 'top',
    light: { kind: 'point', color: 0xe4ebff, intensity: 0.5, distance: 0.8, offset: [0, 0, 0] },
  },
  bar45: {
    name: '前上角斜打燈條',
    w: 0.3,
    d: 0.02,
    h: 0.02,
    rot: true,
    cat: 'light',
    mount: 'top',
    light: { kind: 'point', color: 0xffc890, intensity: 0.5, distance: 0.8, offset: [0, 0, -0.01] },
  },
  minidown: {
    name: '嵌入式迷你崁燈',
    w: 0.04,
    d: 0.04,
    h: 0.006,
    rot: false,
    round: true,
    cat: 'light',
    mount: 'top',
    light: {
      kind: 'spot',
      color: 0xffc890,
      intensity: 0.8,
      distance: 0.8,
      angle: 0.5,
      penumbra: 0.6,
      offset: [0, 0, 0],
    },
  },
  puck: {
    name: '貼片式小圓燈',
    w: 0.07,
    d: 0.07,
    h: 0.012,
    rot: false,
    round: true,
    cat: 'light',
    mount: 'top',
    light: { kind: 'point', color: 0xffc890, intensity: 0.45, distance: 0.8, offset: [0, 0, 0] },
  },
  tracklight: {
    name: '迷你軌道射燈',
    w: 0.3,
    d: 0.05,
    h: 0.06,
    rot: true,
    cat: 'light',
    mount: 'top',
    light: {
      kind: 'spot',
      color: 0xffc890,
      intensity: 0.8,
      distance: 0.8,
      angle: 0.7,
      penumbra: 0.5,
      offset: [0, 0.01, 0],
      heads: 3,
    },
  },
  picturelight: {
    name: '畫作燈',
    w: 0.3,
    d: 0.1,
    h: 0.05,
    rot: true,
    cat: 'light',
    mount: 'top',
    light: {
      kind: 'point',
      color: 0xffc890,
      intensity: 0.45,
      distance: 0.8,
      offset: [0, 0, 0.035],
    },
  },
  cornervbar: {
    name: '直立角落燈條',
    w: 0.025,
    d: 0.025,
    h: 0.3,
    rot: true,
    cat: 'light',
    light: {
      kind: 'point',
      color: 0xffc890,
      intensity: 0.35,
      distance: 0.7,
      offset: [0.004, 0.15, 0.004],
    },
  },
  neonpink: {
    name: '霓虹軟條（粉紫 L 形）',
    w: 0.24,
    d: 0.12,
    h: 0.014,
    rot: true,
    cat: 'light',
    light: {
      kind: 'point',
      color: 0xc070ff,
      intensity: 0.25,
      distance: 0.6,
      offset: [0, 0.03, -0.04],
    },
  },
  neonice: {
    name: '霓虹軟條（冰藍 U 形）',
    w: 0.24,
    d: 0.12,
    h: 0.014,
    rot: true,
    cat: 'light',
    light: {
      kind: 'point',
      color: 0x66c8ff,
      intensity: 0.25,
      distance: 0.6,
      offset: [0, 0.03, -0.04],
    },
  },
  magspot: {
    name: '磁吸立桿迷你射燈',
    w: 0.06,
    d: 0.06,
    h: 0.17,
    rot: true,
    round: true,
    cat: 'light',
    light: {
      kind: 'spot',
      color: 0xffc890,
      intensity: 0.6,
      distance: 0.7,
      angle: 0.5,
      penumbra: 0.5,
      offset: [0, 0.122, 0.018],
    },
  },
  gooseneck: {
    name: '鵝頸夾燈',
    w: 0.05,
    d: 0.1,
    h: 0.17,
    rot: true,
    cat: 'light',
    light: {
      kind: 'spot',
      color: 0xffc890,
      intensity: 0.6,
      distance: 0.7,
      angle: 0.6,
      penumbra: 0.5,
      offset: [0, 0.113, 0.037],
    },
  },
  backlight: {
    name: '背光板',
    w: 0.22,
    d: 0.04,
    h: 0.16,
    rot: true,
    cat: 'light',
    light: {
      kind: 'point',
      color: 0xe4ebff,
      intensity: 0.35,
      distance: 0.7,
      offset: [0, 0.08, 0.05],
    },
  },
  glowbase: {
    name: '發光底座',
    w: 0.088,
    d: 0.088,
    h: 0.041,
    rot: true,
    round: true,
    cat: 'light',
    light: { kind: 'point', color: 0xffe0bd, intensity: 0.3, distance: 0.5, offset: [0, 0.05, 0] },
  },
  spinlight: {
    name: '旋轉發光台',
    w: 0.14,
    d: 0.14,
    h: 0.04,
    rot: true,
    round: true,
    cat: 'light',
    light: { kind: 'point', color: 0xc070ff, intensity: 0.3, distance: 0.5, offset: [0, 0.05, 0] },
  },
  levitate: {
    name: '磁浮發光底座',
    w: 0.15,
    d: 0.15,
    h: 0.052,
    rot: true,
    cat: 'light',
    light: { kind: 'point', color: 0xe4ebff, intensity: 0.3, distance: 0.5, offset: [0, 0.07, 0] },
  },
  studiobox: {
    name: '迷你攝影棚燈箱',
    w: 0.2,
    d: 0.2,
    h: 0.2,
    rot: true,
    cat: 'light',
    light: { kind: 'point', color: 0xe4ebff, intensity: 0.35, distance: 0.6, offset: [0, 0.17, 0] },
  },
  lightpost: {
    name: '燈柱',
    w: 0.05,
    d: 0.05,
    h: 0.2,
    rot: true,
    round: true,
    cat: 'light',
    light: { kind: 'point', color: 0xffc890, intensity: 0.4, distance: 0.8, offset: [0, 0.17, 0] },
  },
  neonbolt: {
    name: '霓虹造型燈（閃電）',
    w: 0.11,
    d: 0.05,
    h: 0.26,
    rot: true,
    cat: 'light',
    light: {
      kind: 'point',
      color: 0x66c8ff,
      intensity: 0.25,
      distance: 0.6,
      offset: [0, 0.14, 0.03],
    },
  },
  rgbpanel: {
    name: '口袋 RGB 補光板',
    w: 0.066,
    d: 0.05,
    h: 0.11,
    rot: true,
    cat: 'light',
    light: {
      kind: 'point',
      color: 0xc070ff,
      intensity: 0.3,
      distance: 0.6,
      offset: [0, 0.077, 0.03],
    },
  },
  standee: { name: '照片立牌', w: 0.08, d: 0.04, h: 0.15, rot: true, cat: 'photo' },
} satisfies Record<string, PartRow>

/**
 * A union of the literal keys, so a new row extends it by itself. It works because ROWS is checked
 * with `satisfies`; annotated as a Record with string keys, it would make this type plain string.
 */
export type PartTypeId = keyof typeof ROWS

/**
 * Reading the entries as PartRow lets each row be handled alike, whichever optional fields it has.
 * Object.fromEntries forgets the exact keys, so the cast restores them. Readonly guards the
 * entries at compile time only. Being an ordinary object, the table also inherits names such as
 * valueOf, which is why ids from outside must pass `own` before they are used as keys.
 */
export const PART_TYPES = Object.fromEntries(
  Object.entries<PartRow>(ROWS).map(([id, row]) => {
    // Needs the id as well as the row, since sizes alone don't tell where a part's tops are.
    const tops = topsOf(id, row)
    // Without tops the row object itself is used and has no `tops` key. An empty list counts as
    // present, so it would be copied in.
    return [id, tops ? { ...row, tops } : row]
  }),
) as Readonly<Record<PartTypeId, PartType>>
