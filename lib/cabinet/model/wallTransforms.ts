/*
 * Converts points, directions and boxes between the room and a wall's frame by a turn about the
 * vertical axis. Points also shift by the wall's origin, directions don't.
 */
import { boxBetween, type Box, type Point3 } from '@/lib/cabinet/model/boxes'
import type { RoomWall } from '@/lib/cabinet/model/roomWalls'

/** A wall's coordinate frame: x along it from its middle, y up from its base, z into the room. */
export type Frame = Pick<RoomWall, 'origin' | 'c' | 's'>

/**
 * With c = 0 and s = -1, the direction (0, 0, 1) into the room becomes (-1, 0, 0).
 */
export const directionToWorld = ({ c, s }: Frame, d: Point3): Point3 => ({
  x: d.x * c + d.z * s,
  y: d.y,
  z: -d.x * s + d.z * c,
})

/**
 * The inverse turn, provided that c² + s² is 1.
 */
export const directionToWall = ({ c, s }: Frame, d: Point3): Point3 => ({
  x: d.x * c - d.z * s,
  y: d.y,
  z: d.x * s + d.z * c,
})

export const pointToWorld = ({ origin, c, s }: Frame, p: Point3): Point3 => ({
  x: origin.x + p.x * c + p.z * s,
  y: origin.y + p.y,
  z: origin.z - p.x * s + p.z * c,
})

export const pointToWall = (frame: Frame, q: Point3): Point3 =>
  directionToWall(frame, {
    x: q.x - frame.origin.x,
    y: q.y - frame.origin.y,
    z: q.z - frame.origin.z,
  })

/**
 * Two opposite corners describe the mapped box fully only for quarter turns.
 */
const mapBox = (map: (p: Point3) => Point3, box: Box): Box =>
  boxBetween(map({ x: box.x0, y: box.y0, z: box.z0 }), map({ x: box.x1, y: box.y1, z: box.z1 }))

export const boxToWorld = (frame: Frame, box: Box) => mapBox((p) => pointToWorld(frame, p), box)
export const boxToWall = (frame: Frame, box: Box) => mapBox((p) => pointToWall(frame, p), box)
