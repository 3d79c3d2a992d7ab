import { type Box, type Point3, type Triple, type WorldBox } from '@/lib/cabinet/model/boxes'
import { currentRules, enterRoom, frameOf } from '@/lib/cabinet/model/currentRoom'
import type { CabinetLayout } from '@/lib/cabinet/model/layout'
import { blockOnWall, type BlockKind } from '@/lib/cabinet/model/wallBlocks'
import {
  boxToWall,
  boxToWorld,
  directionToWall,
  directionToWorld,
  pointToWall,
  pointToWorld,
} from '@/lib/cabinet/model/wallTransforms'

const toPoint = ([x, y, z]: Triple): Point3 => ({ x, y, z })
const toTriple = ({ x, y, z }: Point3): Triple => [x, y, z]

export const wallToWorld = (wall: string, p: Point3) => pointToWorld(frameOf(wall), p)
export const worldToWall = (wall: string, q: Point3) => pointToWall(frameOf(wall), q)
export const wallDirToWorld = (wall: string, d: Point3) => directionToWorld(frameOf(wall), d)
export const worldDirToWall = (wall: string, d: Point3) => directionToWall(frameOf(wall), d)
export const wallBoxToWorld = (wall: string, box: Box) => boxToWorld(frameOf(wall), box)
export const worldBoxToWall = (wall: string, box: Box) => boxToWall(frameOf(wall), box)

/** A ray in the wall's own frame. */
export const rayToWall = (wall: string, origin: Triple, direction: Triple) => ({
  o: toTriple(worldToWall(wall, toPoint(origin))),
  d: toTriple(worldDirToWall(wall, toPoint(direction))),
})

/** Like wallBoxToWorld(), for a box given by its lowest and highest corner. */
export function wallMinMaxToWorld(wall: string, { min, max }: { min: Triple; max: Triple }) {
  const [x0, y0, z0] = min
  const [x1, y1, z1] = max
  const box = wallBoxToWorld(wall, { x0, x1, y0, y1, z0, z1 })
  const corners: { min: Triple; max: Triple } = {
    min: [box.x0, box.y0, box.z0],
    max: [box.x1, box.y1, box.z1],
  }
  return corners
}

/** The wall cells that a box in the room covers, or null. */
export const worldBoxToWallBlock = (
  wall: string,
  box: Box,
  kind: BlockKind = 'floor',
  label = '家具',
) => blockOnWall(frameOf(wall), box, kind, label)

/** What stands in the way in a layout's room: doors, hung curtains, structure. */
export function obstaclesOf(layout: CabinetLayout): WorldBox[] {
  enterRoom(layout)
  const { doorObs, curtainObs, structObs } = currentRules()
  return [...doorObs, ...(layout.curtain === false ? [] : curtainObs), ...structObs]
}
