/*
 * Turns palette choices and pointer rays into edits of one room's layout. Adding tries a list of
 * places until the model accepts one. Dragging finds the point under the pointer on a wall, on a
 * level plane or inside a cabinet, and asks the model whether the item can go there. Turning,
 * removing and dragging act on `selected`, which the caller sets from what `under` returns. Edits
 * answer with true or a reason to show, and leave redrawing and saving to the caller.
 */
import type { Raycaster } from 'three'

import type { FurnishedRoom } from '@/lib/cabinet/format/expansion'
import type { Triple } from '@/lib/cabinet/model/boxes'
import { removeCabinet } from '@/lib/cabinet/model/cabinetEdits'
import { canPlaceCabinet, placeCabinet } from '@/lib/cabinet/model/cabinetPlacement'
import { CABINET_TYPES, type CabinetTypeId } from '@/lib/cabinet/model/cabinetTypes'
import { cabWall, enterRoom, roomDef, WALLS } from '@/lib/cabinet/model/currentRoom'
import { removeFurniture, rotateFurniture } from '@/lib/cabinet/model/furnitureEdits'
import { getFurniture } from '@/lib/cabinet/model/furnitureGeometry'
import { moveFurniture, placeFurniture } from '@/lib/cabinet/model/furniturePlacement'
import { FURNITURE_TYPES, furnTypeOfTool } from '@/lib/cabinet/model/furnitureTypes'
import { CELL } from '@/lib/cabinet/model/grid'
import { interiorPick, pickInCabinet } from '@/lib/cabinet/model/interiorPicking'
import {
  cabinetInner,
  getCabinet,
  type CabinetLayout,
  type Outcome,
  type Verdict,
} from '@/lib/cabinet/model/layout'
import { own } from '@/lib/cabinet/model/ownKeys'
import { movePart, removePart, rotatePart } from '@/lib/cabinet/model/partEdits'
import { placePart } from '@/lib/cabinet/model/partPlacement'
import { topCandidates } from '@/lib/cabinet/model/partTopPicking'
import { resolveCabinetAnchor } from '@/lib/cabinet/model/roomPicking'
import { surfaceBelow } from '@/lib/cabinet/model/shelves'
import { rayToWall } from '@/lib/cabinet/model/wallFrames'

import type { RoomView } from './view'

/** A cabinet, a part in a cabinet, or a piece of furniture. */
interface Selection {
  /**
   * Also set while a part is selected, since a part is looked up through its cabinet.
   */
  cabinet?: string
  part?: string
  furniture?: string
}

const verdictOf = (outcome: Outcome<object>): Verdict => (outcome.ok ? true : outcome.reason)

/** The places from `from` to `to`, the middle ones first. */
function outwards(from: number, to: number, step: number): number[] {
  const middle = (from + to) / 2
  // The 1e-9 keeps the last place when a division falls just short: 0.3 / 0.1 gives
  // 2.9999999999999996, which must still make four places. If `to` is a whole step or more below
  // `from`, the list is empty.
  const places = Array.from(
    { length: Math.floor((to - from) / step + 1e-9) + 1 },
    (_, i) => from + i * step,
  )
  // Ties keep their order, so 0 to 2 in steps of 0.5 becomes 1, 0.5, 1.5, 0, 2.
  return places.sort((a, b) => Math.abs(a - middle) - Math.abs(b - middle))
}

/** Tries places until one accepts the item. If none does, returns the last refusal's reason. */
function firstOf<Place>(places: Iterable<Place>, attempt: (place: Place) => Verdict): Verdict {
  // Returned as it is when there are no places to try.
  let verdict: Verdict = '沒有空位了'
  for (const place of places) {
    // An accepted attempt has already put the item in the room, so going on would add it a second
    // time.
    verdict = attempt(place)
    if (verdict === true) return true
  }
  return verdict
}

/**
 * Goes through all of `xs` before taking the next of `ys`: [1, 2] and [8, 9] give (1, 8), (2, 8),
 * (1, 9), (2, 9).
 */
const pairs = (xs: readonly number[], ys: readonly number[]) =>
  ys.flatMap((y) => xs.map((x) => [x, y] as const))

/** Carries out the member's edits of the room, as far as the layout's rules allow. */
export class RoomEditor {
  selected: Selection = {}

  constructor(
    private readonly view: RoomView,
    readonly room: FurnishedRoom,
  ) {
    // `WALLS` and `roomDef()` are read without naming a layout, so the room has to be entered
    // first.
    enterRoom(room.layout)
  }

  private get layout(): CabinetLayout {
    return this.room.layout
  }

  /** Adds an item of the palette at the first free place and selects it. */
  add(tool: string): Verdict {
    enterRoom(this.layout)
    const furniture = furnTypeOfTool(tool)
    if (furniture) return this.addFurniture(furniture)
    return own(CABINET_TYPES, tool) ? this.addCabinet(tool) : this.addPart(tool)
  }

  private addCabinet(type: CabinetTypeId): Verdict {
    const { w, h } = CABINET_TYPES[type]
    // Walls that the view faces come first, but the others are still tried once those are full.
    const seen = Object.values(WALLS).sort(
      (a, b) => Number(this.view.faces(b)) - Number(this.view.faces(a)),
    )
    // Cabinets taller than 2 cells only try row 0. For the others, rows are capped so that the top
    // stays on the wall: with 4 rows and a height of 2, the rows 2, 3, 0, 1 become 2, 2, 0, 1, and
    // the repeat does no harm.
    const places = seen.flatMap(({ id, cols, rows }) =>
      pairs(outwards(0, cols - w, 0.5), h > 2 ? [0] : [2, 3, 0, 1]).map(
        ([col, row]) => ({ wall: id, col, row: Math.min(row, rows - h) }) as const,
      ),
    )
    return firstOf(places, ({ wall, col, row }) => {
      const outcome = placeCabinet(this.layout, type, col, row, 'white', true, wall)
      if (outcome.ok) this.selected = { cabinet: outcome.cabinet.id }
      return verdictOf(outcome)
    })
  }

  private addFurniture(type: keyof typeof FURNITURE_TYPES): Verdict {
    const { kind } = FURNITURE_TYPES[type]
    const { bbox, walls } = roomDef()
    const hosts = this.layout.furniture.filter(({ type: host }) => FURNITURE_TYPES[host].top)
    // Wall items try the height 1.3 along the whole wall before 0.9. Items for a top are only
    // tried at the centre of each host, and take over its level. The rest try a floor grid with
    // steps of 0.2, from the middle outwards.
    const places =
      kind === 'wall'
        ? walls.flatMap(({ id, len }) =>
            pairs(outwards(-len / 2, len / 2, 0.1), [1.3, 0.9]).map(([x, y]) => ({
              wall: id,
              x,
              y,
            })),
          )
        : kind === 'top'
          ? hosts.map(({ x, z, level }) => ({ x, z, level }))
          : pairs(outwards(bbox.xL, bbox.xR, 0.2), outwards(0, bbox.z1, 0.2)).map(([x, z]) => ({
              x,
              z,
            }))
    const verdict = firstOf<object>(places, (place) => {
      const outcome = placeFurniture(this.layout, type, place)
      if (outcome.ok) this.selected = { furniture: outcome.furniture.id }
      return verdictOf(outcome)
    })
    // Without a host the list was empty, and the general "no space" text would hide what the
    // member has to do first.
    return kind === 'top' && hosts.length === 0 ? '請先放一張桌子' : verdict
  }

  private addPart(type: string): Verdict {
    // Falls back to the last cabinet in the list when no cabinet is selected or the selected one
    // is gone.
    const cabinet = getCabinet(this.layout, this.selected.cabinet) ?? this.layout.cabinets.at(-1)
    if (!cabinet) return '請先放一個櫃子'
    const { x0, x1, z0, z1 } = cabinetInner(cabinet)
    const spots = pairs(outwards(x0, x1, 0.02), outwards(z0, z1, 0.03))
    // Every spot on one surface is tried before the next surface, and surface 0 comes after the
    // shelves.
    const places = [...cabinet.shelves, 0].flatMap((surface) =>
      spots.map(([x, z]) => ({ surface, x, z })),
    )
    return firstOf(places, ({ surface, x, z }) => {
      const outcome = placePart(this.layout, cabinet.id, type, surface, x, z)
      if (outcome.ok) this.selected = { cabinet: cabinet.id, part: outcome.part.id }
      return verdictOf(outcome)
    })
  }

  turn(): Verdict {
    const { cabinet, part, furniture } = this.selected
    if (part) return verdictOf(rotatePart(this.layout, cabinet, part, 3))
    return furniture ? verdictOf(rotateFurniture(this.layout, furniture, 3)) : '櫃體不能旋轉'
  }

  remove(): Verdict {
    const { cabinet, part, furniture } = this.selected
    // The ids were read out above, so the selection can change first. Removing a part leaves its
    // cabinet selected.
    this.selected = part ? { cabinet } : {}
    if (part) return verdictOf(removePart(this.layout, cabinet, part))
    return verdictOf(
      furniture ? removeFurniture(this.layout, furniture) : removeCabinet(this.layout, cabinet),
    )
  }

  /** The item that a ray hits. Parts are only found in the cabinet that is already selected. */
  under(ray: Raycaster): Selection {
    const group = this.view.pick(ray)
    // A group's `userData` has the same keys as a selection. When the ray hits nothing, the result
    // has no id at all, which clears the selection.
    const { cabinet: id, furniture } = (group?.userData ?? {}) as Selection
    const cabinet = getCabinet(this.layout, id)
    if (!cabinet || this.selected.cabinet !== id) return id ? { cabinet: id } : { furniture }
    const { o, d } = this.rayToCabinet(cabinet.id, ray)
    const hit = pickInCabinet(this.layout, cabinet, o, d)
    return { cabinet: id, ...(hit.kind === 'part' && { part: hit.part.id }) }
  }

  private rayToCabinet(id: string, { ray }: Raycaster): { o: Triple; d: Triple } {
    const group = this.view.groupOf(id)
    const origin = ray.origin.clone()
    const ahead = origin.clone().add(ray.direction)
    // Converts two points instead of the direction, because `worldToLocal` also applies the
    // group's position. The subtraction cancels that: with a group at x = 2, the points 5 and 4
    // become 3 and 2, and the direction stays -1. `origin` must be converted before it is
    // subtracted.
    group?.worldToLocal(origin)
    group?.worldToLocal(ahead).sub(origin)
    return { o: origin.toArray(), d: ahead.toArray() }
  }

  /** Moves the selected item to the pointer. If it doesn't fit there, it stays where it was. */
  drag(ray: Raycaster): Verdict {
    const { cabinet, part, furniture } = this.selected
    if (part && cabinet) return this.dragPart(cabinet, part, ray)
    return furniture ? this.dragFurniture(furniture, ray) : this.dragCabinet(cabinet, ray)
  }

  /** The wall under the pointer, and the point on it: x from the wall's middle, y from its base. */
  private wallUnder({ ray }: Raycaster) {
    const hits = Object.values(WALLS).flatMap((wall) => {
      if (!this.view.faces(wall)) return []
      const { o, d } = rayToWall(wall.id, ray.origin.toArray(), ray.direction.toArray())
      // In the wall's frame the wall lies at z = 0. From x = 1, z = 4 with the direction x = -0.6,
      // z = -0.8, t is 5 and the ray meets the wall at x = -2. A ray parallel to the wall gives an
      // infinite or NaN value, which fails the test below.
      const t = -o[2] / d[2]
      const x = o[0] + d[0] * t
      const y = o[1] + d[1] * t
      const isOn = t > 0 && Math.abs(x) <= wall.len / 2 && y >= 0 && y <= wall.height
      return isOn ? [{ wall, x, y, t }] : []
    })
    return hits.sort((a, b) => a.t - b.t)[0]
  }

  private dragCabinet(id: string | undefined, ray: Raycaster): Verdict {
    const cabinet = getCabinet(this.layout, id)
    const hit = this.wallUnder(ray)
    // Here, and in the other drag methods, true also means that there was nothing to do, so no
    // notice appears.
    if (!cabinet || !hit) return true
    const { type, finish } = cabinet
    const wall = hit.wall.id
    // Counts columns from the wall's left edge: on a wall of 8 columns, its middle is 4.
    const x = hit.x / CELL + hit.wall.cols / 2
    const { col, row } = resolveCabinetAnchor(this.layout, type, x, hit.y / CELL, wall)
    if (wall === cabWall(cabinet) && col === cabinet.col && row === cabinet.row) return true
    const verdict = canPlaceCabinet(this.layout, type, col, row, finish, cabinet.id, wall)
    // The check alone moves nothing. Changing the same object keeps the cabinet's id, finish and
    // parts.
    if (verdict === true) Object.assign(cabinet, { wall, col, row })
    return verdict
  }

  private dragFurniture(id: string, ray: Raycaster): Verdict {
    const item = getFurniture(this.layout, id)
    if (!item) return true
    if (FURNITURE_TYPES[item.type].kind === 'wall') {
      const hit = this.wallUnder(ray)
      if (!hit) return true
      // The pointer holds a wall item by its middle, while `y` is its lower edge: at 1.5, an item
      // 0.6 high gets 1.2.
      const y = hit.y - FURNITURE_TYPES[item.type].h / 2
      return verdictOf(moveFurniture(this.layout, id, { wall: hit.wall.id, x: hit.x, y }))
    }
    const { origin, direction } = ray.ray
    // The ray is cut at the item's own height, not at the floor, so that an item on a table stays
    // under the pointer.
    const height = this.view.groupOf(id)?.position.y ?? 0
    const t = (height - origin.y) / direction.y
    // Written this way round to reject NaN too, which 0 / 0 gives when the ray lies in that plane.
    if (!(t > 0)) return true
    const place = { x: origin.x + direction.x * t, z: origin.z + direction.z * t }
    return verdictOf(moveFurniture(this.layout, id, place))
  }

  private dragPart(cabinetId: string, id: string, ray: Raycaster): Verdict {
    const cabinet = getCabinet(this.layout, cabinetId)
    if (!cabinet) return true
    const { o, d } = this.rayToCabinet(cabinetId, ray)
    // The dragged part is excluded, or it could be put on top of itself.
    const [top] = topCandidates(cabinet, o, d, new Set([id]))
    const [x, y, z] = top ? [top.x, top.y, top.z] : interiorPick(cabinet, o, d)
    const surface = top?.part.surface ?? surfaceBelow(cabinet, y)
    // The cabinet is both source and target, so a drag can't carry a part into another cabinet.
    return verdictOf(
      movePart(this.layout, cabinetId, id, cabinetId, surface, x, z, top?.part.id ?? null),
    )
  }
}
