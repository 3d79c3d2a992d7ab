import { boxesHit } from '@/lib/cabinet/model/boxes'
import { moveCabinet, removeCabinet, removeShelf } from '@/lib/cabinet/model/cabinetEdits'
import { cabinetWorldBox } from '@/lib/cabinet/model/cabinetGeometry'
import { canPlaceCabinet, placeCabinet } from '@/lib/cabinet/model/cabinetPlacement'
import { CABINET_TYPES, type CabinetTypeId } from '@/lib/cabinet/model/cabinetTypes'
import { hasRoof, underRoof } from '@/lib/cabinet/model/ceilings'
import { PATCH_OPENINGS, ROOM_BOX, WALL_IDS, wallSpan } from '@/lib/cabinet/model/currentRoom'
import { setCurtainOn } from '@/lib/cabinet/model/curtain'
import { createEmptyLayout, layoutBlocked } from '@/lib/cabinet/model/emptyLayout'
import {
  removeFurniture,
  resizeFurniture,
  rotateFurniture,
} from '@/lib/cabinet/model/furnitureEdits'
import { furnitureBox, furnitureType } from '@/lib/cabinet/model/furnitureGeometry'
import {
  canPlaceFurniture,
  moveFurniture,
  placeFurniture,
} from '@/lib/cabinet/model/furniturePlacement'
import { FURNITURE_TYPES, type FurnitureTypeId } from '@/lib/cabinet/model/furnitureTypes'
import type { CabinetLayout } from '@/lib/cabinet/model/layout'
import { deserialize, type ReadStats } from '@/lib/cabinet/model/layoutReader'
import { serialize } from '@/lib/cabinet/model/layoutWriter'
import { setCabinetLight, setPartAim, setPartLight } from '@/lib/cabinet/model/lightEdits'
import { movePart, removePart, resizePart, rotatePart } from '@/lib/cabinet/model/partEdits'
import { canPlacePart, placePart, standeeExtra } from '@/lib/cabinet/model/partPlacement'
import { PART_TYPES, type PartTypeId } from '@/lib/cabinet/model/partTypes'
import { removePatch, updatePatch } from '@/lib/cabinet/model/patchEdits'
import { addPatch, canPlacePatch } from '@/lib/cabinet/model/patches'
import { dimChoices, ROOM_TYPE_IDS } from '@/lib/cabinet/model/roomPresets'
import { levelRange, placeShelf } from '@/lib/cabinet/model/shelves'
import { obstaclesOf } from '@/lib/cabinet/model/wallFrames'

const STEPS = 2000

/** A repeatable sequence of random numbers. */
function randomFrom(seed: number) {
  let state = seed
  const next = () => {
    state = (state + 0x6d2b79f5) | 0
    let t = Math.imul(state ^ (state >>> 15), 1 | state)
    t = (t + Math.imul(t ^ (t >>> 7), 61 | t)) ^ t
    return ((t ^ (t >>> 14)) >>> 0) / 4294967296
  }
  const between = (low: number, high: number) => low + next() * (high - low)
  const whole = (low: number, high: number) => Math.floor(between(low, high + 1))
  const pick = <T>(list: readonly T[]): T | undefined => list[whole(0, list.length - 1)]
  return { next, between, whole, pick }
}

type Random = ReturnType<typeof randomFrom>

const CABINETS = Object.keys(CABINET_TYPES) as CabinetTypeId[]
const PARTS = Object.keys(PART_TYPES) as PartTypeId[]
const FURNITURE = Object.keys(FURNITURE_TYPES) as FurnitureTypeId[]
/** Low parts that carry others, and desks with their lamps, so that stacks come about often. */
const STACKABLE: PartTypeId[] = ['plate', 'figcase', 'baseplate', 'step2', 'mirror', 'turntable']
const DESKS: FurnitureTypeId[] = ['nightstand', 'sidetable', 'desklamp', 'tablelamp']

const meet = (a0: number, a1: number, b0: number, b1: number) => a0 < b1 - 1e-6 && b0 < a1 - 1e-6

interface Spot {
  type: CabinetTypeId
  wall: string
  col: number
  row: number
}

/** What a cabinet should be told: everything that is wrong with its place, in order. */
function cabinetTroubles(layout: CabinetLayout, { type, wall, col, row }: Spot, self?: string) {
  const { w, h } = CABINET_TYPES[type]
  const { cols, rows, blocked } = layout.walls[wall] ?? { cols: 0, rows: 0, blocked: [] }
  const across = col >= 0 && col + w <= cols
  const box = cabinetWorldBox(layout, { type, wall, col, row })
  return [
    hasRoof() && across && row >= 0 && row + h > rows && '太高了，會頂到斜屋頂',
    (!across || row < 0 || row + h > rows) && '超出牆面範圍',
    ...blocked.map(
      (b) =>
        meet(col, col + w, b.c0, b.c1) &&
        meet(row, row + h, b.r0, b.r1) &&
        `這裡是${b.label}，不能放`,
    ),
    !underRoof(box) && '會頂到斜屋頂，不能放',
    ...layout.cabinets
      .filter(({ id }) => id !== self)
      .map((other) => {
        const size = CABINET_TYPES[other.type]
        if (other.wall !== wall) {
          return boxesHit(cabinetWorldBox(layout, other), box) && '與隔壁牆的櫃體相撞'
        }
        return (
          meet(col, col + w, other.col, other.col + size.w) &&
          meet(row, row + h, other.row, other.row + size.h) &&
          '與其他櫃體重疊'
        )
      }),
    ...obstaclesOf(layout).map((o) => boxesHit(o, box) && `會穿過${o.label}，不能放`),
    ...layout.furniture.map(
      (item) =>
        furnitureType(item)?.kind !== 'rug' &&
        boxesHit(furnitureBox(layout, item), box) &&
        `與家具（${furnitureType(item)?.name}）相撞`,
    ),
  ]
}

function patchTroubles(wall: string, x: number, y: number, w: number, h: number) {
  const { halfW, height } = wallSpan(wall)
  const outside = x - w / 2 < -halfW - 1e-6 || x + w / 2 > halfW + 1e-6 || y + h > height + 1e-6
  return [
    outside && '超出牆面範圍',
    ...(PATCH_OPENINGS[wall] ?? []).map(
      (o) =>
        meet(x - w / 2, x + w / 2, o.x0, o.x1) &&
        meet(y, y + h, o.y0, o.y1) &&
        `不能蓋到${o.label}`,
    ),
  ]
}

const firstOf = (troubles: readonly (string | false)[]) => troubles.find(Boolean) || true

/** Places, moves, changes or removes something at random, and checks what a refusal says. */
function step(layout: CabinetLayout, random: Random) {
  const { next, between, whole, pick } = random
  const cabinet = pick(layout.cabinets)
  const part = cabinet && pick(cabinet.parts)
  const item = pick(layout.furniture)
  const patch = pick(layout.patches ?? [])
  const wall = pick(WALL_IDS) ?? 'front'
  const cells = layout.walls[wall] ?? { cols: 0, rows: 0 }
  const col = whole(-1, cells.cols * 2) / 2
  const row = whole(-1, cells.rows * 2) / 2
  const x = between(ROOM_BOX.xL, ROOM_BOX.xR)
  const z = between(0, ROOM_BOX.depth)

  const placeNewCabinet = () => {
    if (layout.cabinets.length > 7) return removeCabinet(layout, cabinet?.id)
    const type = pick(CABINETS) ?? 'cube'
    const expected = firstOf(cabinetTroubles(layout, { type, wall, col, row }))
    const result = placeCabinet(layout, type, col, row, 'white', next() < 0.7, wall)
    expect(result.ok || result.reason).toBe(expected)
  }
  const moveAnyCabinet = () => {
    if (!cabinet) return
    const spot = { ...cabinet, col, row }
    const expected = firstOf(cabinetTroubles(layout, spot, cabinet.id))
    const result = moveCabinet(layout, cabinet.id, col, row)
    expect(result.ok || result.reason).toBe(expected)
  }
  const placeNewPart = () => {
    if (!cabinet) return
    if (cabinet.parts.length > 9) return removePart(layout, cabinet.id, part?.id)
    const type = pick(next() < 0.5 ? PARTS : STACKABLE) ?? 'block'
    const host = next() < 0.5 ? part : undefined
    const surface = host?.surface ?? pick([0, ...cabinet.shelves])
    const off = () => between(-0.1, 0.1)
    const at = host
      ? { x: host.x + off(), z: host.z + off() }
      : { x: between(0, 1), z: between(0, 0.4) }
    const photo = { asset: 'photo', pw: between(0.02, 0.6), ph: between(0.02, 0.6) }
    placePart(layout, cabinet.id, type, surface, at.x, at.z, whole(0, 23) * 15, host?.id, photo)
  }
  const moveAnyPart = () => {
    const target = pick(layout.cabinets)
    if (!cabinet || !part || !target) return
    const host = next() < 0.6 ? pick(target.parts) : undefined
    const surface = host?.surface ?? pick([0, ...target.shelves]) ?? 0
    movePart(
      layout,
      cabinet.id,
      part.id,
      target.id,
      surface,
      host?.x ?? between(0, 1),
      host?.z ?? between(0, 0.4),
      host?.id ?? null,
    )
  }
  const placeNewFurniture = () => {
    if (layout.furniture.length > 9) return removeFurniture(layout, item?.id)
    const type = pick(next() < 0.5 ? FURNITURE : DESKS) ?? 'chair'
    const host = pick(layout.furniture.filter((other) => furnitureType(other)?.top))
    const onHost = FURNITURE_TYPES[type].kind === 'top' && host
    placeFurniture(layout, type, {
      wall,
      x: onHost ? host.x : x,
      y: between(0, 2.5),
      z: onHost ? host.z : z,
      rot: whole(0, 23) * 15,
      level: onHost ? host.level : pick([0, 1]),
      asset: 'picture',
      w: between(0.1, 4),
      h: between(0.1, 3),
      d: between(0.1, 4),
    })
  }
  const moveLamp = () => {
    const lamp = layout.furniture.find((other) => furnitureType(other)?.kind === 'top')
    const host = pick(layout.furniture.filter((other) => furnitureType(other)?.top))
    moveFurniture(layout, lamp?.id, { x: host?.x, z: host?.z, level: host?.level })
  }
  const addNewPatch = () => {
    if ((layout.patches?.length ?? 0) > 7) return removePatch(layout, patch?.id)
    const { halfW, height } = wallSpan(wall)
    const size = { w: whole(10, 200) / 100, h: whole(10, 200) / 100 }
    const place = { x: whole(-halfW * 100, halfW * 100) / 100, y: whole(0, height * 100) / 100 }
    const result = addPatch(layout, wall, { ...place, ...size }, {}, { load: true })
    if (hasRoof()) return
    const expected = firstOf(patchTroubles(wall, place.x, place.y, size.w, size.h))
    expect(result.ok || result.reason).toBe(expected)
  }

  const level = cabinet ? whole(levelRange(cabinet).min, levelRange(cabinet).max) : 0
  const place = { x, z, y: between(0, 2.5), level: pick([0, 1]) }
  const aim = { tilt: between(0, 90), azim: between(-360, 360) }
  const light = { brightness: between(0, 2), kelvin: between(2000, 7000) }
  pick<() => unknown>([
    placeNewCabinet,
    placeNewCabinet,
    moveAnyCabinet,
    placeNewPart,
    placeNewPart,
    placeNewPart,
    moveAnyPart,
    moveAnyPart,
    placeNewFurniture,
    placeNewFurniture,
    moveLamp,
    addNewPatch,
    () => placeShelf(layout, cabinet?.id, level),
    () => removeShelf(layout, cabinet?.id, pick(cabinet?.shelves ?? []) ?? 0),
    () => rotatePart(layout, cabinet?.id, part?.id, whole(-5, 5)),
    () => rotatePart(layout, cabinet?.id, part?.id, whole(-5, 5)),
    () => resizePart(layout, cabinet?.id, part?.id, between(0.02, 0.6), between(0.02, 0.6)),
    () => removePart(layout, cabinet?.id, part?.id),
    () => moveFurniture(layout, item?.id, place),
    () => moveFurniture(layout, item?.id, { x: (item?.x ?? 0) + between(-0.3, 0.3) }),
    () => rotateFurniture(layout, item?.id, whole(-5, 5)),
    () => resizeFurniture(layout, item?.id, between(0.1, 4)),
    () => updatePatch(layout, patch?.id, { x: between(-2, 2), w: between(0.1, 2) }),
    () => setCurtainOn(layout, next() < 0.5),
    () => setPartAim(layout, cabinet?.id, part?.id, aim),
    () => setPartLight(layout, cabinet?.id, part?.id, light),
    () => setCabinetLight(layout, cabinet?.id, light),
  ])?.()
}

/** Everything in the layout that a rule would refuse where it is. */
const misplaced = (layout: CabinetLayout) =>
  [
    ...layout.cabinets.flatMap((c) => [
      canPlaceCabinet(layout, c.type, c.col, c.row, c.finish, c.id, c.wall),
      ...c.parts.map((p) => {
        const extra = standeeExtra(p)
        return canPlacePart(
          layout,
          c.id,
          p.type,
          p.surface,
          p.x,
          p.z,
          p.rot,
          p.on,
          null,
          extra,
          true,
        )
      }),
    ]),
    ...layout.furniture.map((item) => canPlaceFurniture(layout, item, item.id)),
    ...(layout.patches ?? []).map((patch) => canPlacePatch(layout, patch)),
  ].filter((verdict) => verdict !== true)

test.each(ROOM_TYPE_IDS)(
  'whatever is done in the room %s, its layout stays valid',
  (type) => {
    const random = randomFrom(ROOM_TYPE_IDS.indexOf(type) + 1)
    const { pick } = random
    const [w, d, h] = (['w', 'd', 'h'] as const).map((key) => pick(dimChoices(type, key)))
    const layout = createEmptyLayout(layoutBlocked(true), true, { type, w, d, h })
    let before = ''
    for (let i = 0; i < STEPS; i++) {
      step(layout, random)
      const now = JSON.stringify(layout)
      if (now === before) continue
      before = now
      const written = serialize(layout)
      const troubles = misplaced(layout)
      const stats: ReadStats = {}
      const read = serialize(deserialize(written, stats, layoutBlocked(layout.curtain)))
      // One comparison of texts for the many steps; the records are shown when it fails.
      const same = JSON.stringify(read) === JSON.stringify(written)
      if (troubles.length > 0 || stats.dropped !== 0 || !same) {
        expect({ step: i, troubles, stats, read }).toEqual({
          step: i,
          troubles: [],
          stats: { dropped: 0, legacySkipped: 0 },
          read: written,
        })
      }
    }
    expect(layout.cabinets.length + layout.furniture.length).toBeGreaterThan(2)
  },
  60_000,
)
