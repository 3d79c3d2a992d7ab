/*
 * Builds the full geometry of a room from a choice of type and size. buildRoom resolves the choice
 * against its preset, makes the floor outline, raises a wall on each edge, cuts the walls to the
 * roof, places the openings and then names the walls after them. Each of these steps uses the
 * result of the one before, so their order matters. Rooms with a mezzanine take a separate path
 * for their walls. The plan is centred on x 0, and the front wall of a rectangular room lies at z
 * 0.
 */
import { edgesOf, pointInPoly, polyArea, type PlanPoint } from '@/lib/cabinet/model/floorPlan'
import { r4 } from '@/lib/cabinet/model/numbers'
import { cutOpening, mainWindowOf, type RoomOpening } from '@/lib/cabinet/model/roomOpenings'
import {
  PING,
  ROOM_TYPE_IDS,
  ROOM_TYPES,
  roomSpec,
  specKey,
  type RoomPreset,
  type RoomSpec,
  type RoomTypeId,
} from '@/lib/cabinet/model/roomPresets'
import {
  cutToRoof,
  mkWall,
  type FloorPoint,
  type RoomRoof,
  type RoomWall,
} from '@/lib/cabinet/model/roomWalls'

/** A column or a beam. */
export interface RoomBox {
  x0: number
  x1: number
  y0: number
  y1: number
  z0: number
  z1: number
  label: string
}

/** An upper floor over the back of the room, with its rail, the gap in it and the ladder. */
export interface RoomMezzanine {
  x0: number
  x1: number
  z0: number
  z1: number
  /** Underside and top of the slab. */
  y0: number
  y1: number
  /**
   * The height of the room, where the space above the slab ends.
   */
  top: number
  rail: { z0: number; z1: number; y1: number }
  gap: { x0: number; x1: number }
  ladder: { x0: number; x1: number; z0: number; z1: number; y1: number }
}

export interface RoomDef {
  type: RoomTypeId
  spec: RoomSpec
  /**
   * Identifies the type together with its sizes, as specKey writes them.
   */
  key: string
  name: string
  cat: RoomPreset['cat']
  rect: boolean
  height: number
  poly: PlanPoint[]
  walls: RoomWall[]
  openings: RoomOpening[]
  columns: RoomBox[]
  beams: RoomBox[]
  bbox: { xL: number; xR: number; z0: number; z1: number }
  center: FloorPoint
  area: number
  ping: number
  mainWindow: string | null
  /**
   * The roof and mezzanine fields are left out, not set to undefined, in rooms that have none.
   */
  roof?: RoomRoof
  mezz?: RoomMezzanine
  mezzArea?: number
  mezzPing?: number
}

/**
 * The order must match the edges of rectPoly, because ids are given to edges by index.
 */
const FOUR_WALLS = ['front', 'right', 'back', 'left']

const rectPoly = (w: number, d: number): PlanPoint[] => [
  [-w / 2, 0],
  [w / 2, 0],
  [w / 2, d],
  [-w / 2, d],
]

/**
 * Width and depth come from the preset and only the height from the choice, so the preset must
 * describe the same plan as the room. For the loft, 2.4 below a slab of 0.2 puts the floor at 2.6,
 * the top of the rail at 3.6 and that of the ladder at 3.5.
 */
function mezzanineOf({ w, d, mezz }: RoomPreset, height: number): RoomMezzanine | undefined {
  if (!mezz) return undefined
  const half = r4(w / 2)
  const { z0, under, thick, ladder } = mezz
  const floor = r4(under + thick)
  return {
    x0: -half,
    x1: half,
    z0,
    z1: d,
    y0: under,
    y1: floor,
    top: height,
    rail: { z0: r4(z0 - 0.04), z1: z0, y1: r4(floor + 1) },
    gap: { x0: ladder.x0, x1: ladder.x1 },
    ladder: { x0: ladder.x0, x1: ladder.x1, z0: r4(z0 - ladder.run), z1: z0, y1: r4(floor + 0.9) },
  }
}

/** The walls that stand on the ground floor, then those on the mezzanine. */
function mezzanineWalls({ x1: x, z0: z, z1: d, y0, y1, top }: RoomMezzanine): RoomWall[] {
  const wall = (id: string, a: PlanPoint, b: PlanPoint, level: 'hi' | 'lo' | 'up'): RoomWall => {
    const base = level === 'up' ? y1 : 0
    // In the loft, 'hi' walls are 4.6 high, 'lo' walls end under the slab at 2.4, and 'up' walls
    // start on the floor at 2.6 and are 2 high.
    const height = { hi: top, lo: y0, up: r4(top - y1) }[level]
    return { ...mkWall(id, a, b, height, base), base, level }
  }
  // Side walls are split where the mezzanine begins, because their height changes there. Openings
  // and preset names find these walls by id.
  return [
    wall('front', [-x, 0], [x, 0], 'hi'),
    wall('right_hi', [x, 0], [x, z], 'hi'),
    wall('right_lo', [x, z], [x, d], 'lo'),
    wall('back_lo', [x, d], [-x, d], 'lo'),
    wall('left_lo', [-x, d], [-x, z], 'lo'),
    wall('left_hi', [-x, z], [-x, 0], 'hi'),
    wall('left_up', [-x, d], [-x, z], 'up'),
    wall('back_up', [x, d], [-x, d], 'up'),
    wall('right_up', [x, z], [x, d], 'up'),
  ]
}

const SIDES: Readonly<Record<string, string>> = {
  front: '前',
  right: '右',
  back: '後',
  left: '左',
}

/** Walls are called after their window or door; more than four walls are numbered. */
function nameWalls(walls: readonly RoomWall[], openings: readonly RoomOpening[]): string[] {
  const tags = walls.map(({ id }) => {
    const cuts = openings.filter((o) => o.wall === id)
    // A wall with both a window and a door is called after the window.
    if (cuts.some((o) => o.curtain)) return '窗'
    if (cuts.length > 0) return '門'
    return id.startsWith('alcove') ? '凹間' : ''
  })
  // The tag is added only if there is one, so a plain wall is just its number.
  if (walls.length > 4) return tags.map((tag, i) => `牆 ${i + 1}${tag && `・${tag}`}`)
  const names = walls.map(({ id }, i) => {
    const tag = tags[i]
    if (tag === '窗' || tag === '門') return `${tag}牆`
    // A wall whose id isn't one of the four sides is shown by its id.
    return SIDES[id] ? `${SIDES[id]}牆` : id
  })
  return names.map((name, i) => {
    // Two window walls would have the same name, so both get their side in front. The comparison
    // uses the names without sides, which is why it needs a second pass.
    const repeated = names.filter((other) => other === name).length > 1
    return repeated ? (SIDES[walls[i]?.id ?? ''] ?? '') + name : name
  })
}

function boundsOf(poly: readonly PlanPoint[]): RoomDef['bbox'] {
  const xs = poly.map(([x]) => x)
  const zs = poly.map(([, z]) => z)
  return {
    xL: Math.min(...xs),
    xR: Math.max(...xs),
    z0: Math.min(...zs),
    z1: Math.max(...zs),
  }
}

/**
 * The shoelace formula. `area` adds up to twice the signed area, so dividing by three times that
 * sum equals the usual six times the area. The sign cancels out, so the outline may run either way
 * round, but it must enclose some area.
 */
function centroidOf(poly: readonly PlanPoint[]): FloorPoint {
  let area = 0
  let x = 0
  let z = 0
  for (const [p, q] of edgesOf(poly)) {
    const cross = p[0] * q[1] - q[0] * p[1]
    area += cross
    x += (p[0] + q[0]) * cross
    z += (p[1] + q[1]) * cross
  }
  return { x: r4(x / (3 * area)), z: r4(z / (3 * area)) }
}

/** A point on the open floor. */
function centerOf(
  type: RoomTypeId,
  poly: readonly PlanPoint[],
  { xL, xR, z0, z1 }: RoomDef['bbox'],
  mezz?: RoomMezzanine,
): FloorPoint {
  const middle = { x: (xL + xR) / 2, z: (z0 + z1) / 2 }
  // Halfway between the front wall and the mezzanine, so the point isn't under the slab.
  if (mezz) return { x: middle.x, z: r4(mezz.z0 / 2) }
  if (ROOM_TYPES[type].rect || type === 'pillar') return middle
  const centroid = centroidOf(poly)
  // The centroid of an outline with a notch can fall outside it, and then the middle of the
  // bounding box is used.
  return pointInPoly(poly, centroid.x, centroid.z) ? centroid : middle
}

/** Builds the whole geometry of a room. An invalid choice builds the default one. */
export function buildRoom(input?: unknown): RoomDef {
  const spec = roomSpec(input) ?? roomSpec()
  const preset = ROOM_TYPES[spec.type]
  // A choice holds no sizes for some types, such as the pillar room, and the preset fills them in.
  const { w = preset.w, d = preset.d, h: height = preset.h } = spec
  // The points are copied, so changing a room's outline can't alter the preset. With a preset
  // outline, the chosen width and depth have no effect on the plan.
  const poly = preset.poly?.map(([x, z]): PlanPoint => [x, z]) ?? rectPoly(w, d)
  const bbox = boundsOf(poly)
  const mezz = mezzanineOf(preset, height)
  // The ridge runs along the middle of the plan, and the roof peaks at the room height. Only the
  // eaves come from the preset.
  const roof: RoomRoof | undefined = preset.roof && {
    axis: 'x',
    ridge: r4((bbox.xL + bbox.xR) / 2),
    half: r4((bbox.xR - bbox.xL) / 2),
    eave: preset.roof.eave,
    peak: height,
  }

  const ids = preset.ids ?? FOUR_WALLS
  const plain = mezz
    ? mezzanineWalls(mezz)
    : edgesOf(poly).map(([a, b], i) => mkWall(ids[i] ?? '', a, b, height))
  // Walls are cut before the openings are placed, because cutOpening takes the finished wall.
  const cut = roof ? plain.map((wall) => cutToRoof(roof, wall)) : plain

  const openings: RoomOpening[] = []
  for (const opening of preset.openings) {
    const wall = cut.find(({ id }) => id === opening.wall)
    // An opening on a wall that the room doesn't have is skipped. Numbers are taken from the
    // openings placed so far, so a skipped one leaves no gap.
    if (!wall) continue
    // With a mezzanine the height differs from wall to wall, so the wall's own height is passed
    // instead of the room's.
    openings.push(cutOpening(opening, wall, openings.length + 1, mezz ? wall.height : height))
  }
  const names = nameWalls(cut, openings)
  // A name from the preset goes before the derived one, and the id is the last resort.
  const walls = cut.map((wall, i) => ({
    ...wall,
    name: preset.names?.[wall.id] ?? names[i] ?? wall.id,
  }))

  const area = r4(polyArea(poly))
  // For the loft this is 4.2 * 2.4 = 10.08. Without a mezzanine it stays undefined.
  const mezzArea = mezz && r4((mezz.x1 - mezz.x0) * (mezz.z1 - mezz.z0))
  return {
    type: spec.type,
    spec,
    key: specKey(spec),
    name: preset.name,
    cat: preset.cat,
    rect: preset.rect === true,
    height,
    poly,
    walls,
    openings,
    columns: (preset.columns ?? []).map((c) => ({ ...c, y0: 0, y1: height, label: '柱子' })),
    beams: (preset.beams ?? []).map(({ drop, ...beam }) => ({
      ...beam,
      y0: r4(height - drop),
      y1: height,
      label: '樑',
    })),
    bbox,
    center: centerOf(spec.type, poly, bbox, mezz),
    area,
    ping: r4(area / PING),
    mainWindow: mainWindowOf(openings),
    ...(roof && { roof }),
    ...(mezz && mezzArea && { mezz, mezzArea, mezzPing: r4(mezzArea / PING) }),
  }
}

/** The entries of a room chooser: each preset at its default size. */
export const listRoomTypes = () =>
  ROOM_TYPE_IDS.map((type) => {
    const { name, cat, note } = ROOM_TYPES[type]
    // No sizes are passed, so the preset's own sizes are used.
    const room = buildRoom({ type })
    const { bbox, mezz } = room
    return {
      type,
      name,
      cat,
      rect: room.rect,
      note,
      w: r4(bbox.xR - bbox.xL),
      d: r4(bbox.z1 - bbox.z0),
      h: room.height,
      area: room.area,
      ping: room.ping,
      ...(room.roof && { eave: room.roof.eave }),
      ...(mezz && {
        mezz: { under: mezz.y0, upper: r4(room.height - mezz.y1), depth: r4(mezz.z1 - mezz.z0) },
        mezzArea: room.mezzArea,
        mezzPing: room.mezzPing,
      }),
    }
  })
