import { ceilingAt } from '@/lib/cabinet/model/ceilings'
import { camLvl, roomDef, wallBase, wallSpan } from '@/lib/cabinet/model/currentRoom'
import { clamp } from '@/lib/cabinet/model/numbers'
import type { FloorPoint } from '@/lib/cabinet/model/roomWalls'
import { clampPointInRoom, walkArea } from '@/lib/cabinet/model/walkArea'
import { wallToWorld, worldToWall } from '@/lib/cabinet/model/wallFrames'

/** The focus height on the wall, and the camera's rise per unit of distance. */
export interface CameraView {
  fy: number
  dy: number
}

/** Where the camera stands, in the wall's frame, to look at a point of a wall from a distance. */
export function cameraPlanPos(
  wall: string,
  x: number,
  dx: number,
  dz: number,
  distance: number,
  r: number,
  view: CameraView | null = null,
): FloorPoint {
  const { xMin, xMax, zMax } = wallSpan(wall)
  const { mezz, height } = roomDef()
  const area = walkArea(Math.max(0, r - 0.000001))
  const at = (t: number) => ({
    x: clamp(x + t * dx, xMin + r, xMax - r),
    z: clamp(t * dz, r, zMax - r),
  })
  const toPlan = (point: FloorPoint) => wallToWorld(wall, { ...point, y: 0 })

  const upper = view && camLvl(wall) === 1 ? mezz : undefined
  const edge = (upper?.z0 ?? -Infinity) + r
  /** On the upper storey, the camera may move past the rail only if it still sees over it. */
  const seesOverRail = ({ z }: FloorPoint): boolean => {
    if (!upper || !view || z >= edge) return true
    const rail = upper.rail.y1 + r
    const base = wallBase(wall)
    const camera = clamp(base + view.fy + view.dy * distance, base + r / 2, height - r / 2)
    if (camera < rail) return false
    const focus = wallToWorld(wall, { x, y: view.fy, z: 0 })
    const share = focus.z - z > 0.000001 ? (focus.z - edge) / (focus.z - z) : 0
    return focus.y + (camera - focus.y) * share >= rail - 1e-9
  }
  const accepts = (plan: FloorPoint) => area.inside(plan.x, plan.z) && seesOverRail(plan)

  const wanted = at(distance)
  if (accepts(toPlan(wanted))) return wanted
  const near = dz > 1e-9 ? (r + 0.0001) / dz : 0
  if (near > 0 && near < distance && accepts(toPlan(at(near)))) {
    let low = near
    let high = distance
    for (let i = 0; i < 40 && high - low > 0.000001; i++) {
      const middle = (low + high) / 2
      if (accepts(toPlan(at(middle)))) low = middle
      else high = middle
    }
    return at(low)
  }
  const plan = toPlan(wanted)
  const moved = clampPointInRoom(plan.x, plan.z, r, wall)
  const z = moved.z >= edge || accepts(moved) ? moved.z : edge + 0.0001
  const back = worldToWall(wall, { x: moved.x, y: 0, z })
  return { x: back.x, z: back.z }
}

/** The walls that the camera faces before and after a move, and its height at both ends. */
export interface CameraLevels {
  from: string
  to: string
  ya: number
  yb: number
}

/** Whether every sample of the straight line from `a` to `b` passes; `t` runs from 0 to 1. */
function everySample(a: FloorPoint, b: FloorPoint, passes: (p: FloorPoint, t: number) => boolean) {
  const samples = Math.max(8, Math.ceil(Math.hypot(b.x - a.x, b.z - a.z) / 0.02))
  for (let i = 0; i <= samples; i++) {
    const t = i / samples
    if (!passes({ x: a.x + (b.x - a.x) * t, z: a.z + (b.z - a.z) * t }, t)) return false
  }
  return true
}

/** A camera path that stays in the room, around one inner corner if needed; null if none does. */
export function cameraTweenPath(
  a: FloorPoint,
  b: FloorPoint,
  r = 0.05,
  levels: CameraLevels | null = null,
): FloorPoint[] | null {
  const { mezz, height, poly } = roomDef()
  const area = walkArea(r)
  const inside = ({ x, z }: FloorPoint) => area.inside(x, z)
  if (mezz && levels) {
    const level = camLvl(levels.from)
    if (level !== camLvl(levels.to)) return null
    const clear = everySample(a, b, (p, t) => {
      if (!inside(p)) return false
      const y = levels.ya + (levels.yb - levels.ya) * t
      if (level === 0) return y <= ceilingAt(p.x, p.z, r) - r
      const floor = p.z < mezz.z0 + r ? mezz.rail.y1 : mezz.y1
      return y >= floor + r && y <= height - r
    })
    return clear ? [a, b] : null
  }
  if (everySample(a, b, inside)) return [a, b]
  if (!inside(a) || !inside(b)) return null

  const corners = walkArea(r + 0.05).poly
  let best: FloorPoint | null = null
  let shortest = Infinity
  for (const [i, [x, z]] of poly.entries()) {
    const before = poly[(i + poly.length - 1) % poly.length]
    const after = poly[(i + 1) % poly.length]
    const corner = corners[i]
    if (!before || !after || !corner) continue
    const turn = (x - before[0]) * (after[1] - z) - (z - before[1]) * (after[0] - x)
    if (turn >= 0) continue
    const via = { x: corner[0], z: corner[1] }
    const length = Math.hypot(a.x - via.x, a.z - via.z) + Math.hypot(b.x - via.x, b.z - via.z)
    if (length >= shortest || !inside(via)) continue
    if (!everySample(a, via, inside) || !everySample(via, b, inside)) continue
    best = via
    shortest = length
  }
  return best && [a, best, b]
}
