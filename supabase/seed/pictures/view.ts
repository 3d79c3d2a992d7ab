/*
 * Rasterises a triangle mesh in software, from a camera or from a light. viewOf sets up the camera
 * axes and mirrored reflects them in the ground; survey calls look to fill the depth, normal and
 * surface arrays, then lays the floor behind what was found. castShadow makes a depth picture
 * along parallel rays and shares the pixel bounds of patchOf. Both passes read nine coordinates
 * per triangle and accept either winding, since they divide by the signed area.
 */
import type { Mesh } from './mesh'
import { cross, subtract, unit, type Vector } from './space'

/** Where a camera stands and what it sees. */
export interface View {
  eye: Vector
  right: Vector
  up: Vector
  forward: Vector
  /** Focal length in pixels. */
  focal: number
  width: number
  height: number
}

export function viewOf(
  eye: Vector,
  target: Vector,
  roll: number,
  lens: number,
  size: [number, number],
): View {
  const forward = unit(subtract(target, eye))
  // No direction comes out when forward is vertical, so eye and target must not lie straight above
  // each other.
  const level = unit(cross(forward, [0, 1, 0]))
  const above = cross(level, forward)
  const s = Math.sin(roll)
  const c = Math.cos(roll)
  const tilt = (a: Vector, b: Vector, x: number, y: number): Vector => [
    a[0] * x + b[0] * y,
    a[1] * x + b[1] * y,
    a[2] * x + b[2] * y,
  ]
  const [width, height] = size
  return {
    eye,
    forward,
    right: tilt(level, above, c, s),
    up: tilt(level, above, -s, c),
    focal: lens * Math.max(width, height),
    width,
    height,
  }
}

/** The same picture as the floor mirrors it. */
export function mirrored(view: View, shrink: number): View {
  // Flipping y in the eye and in all three axes makes this view see a point where the first view
  // would see its image below the floor, so the two pictures line up without being turned over,
  // apart from the shrink.
  const flip = ([x, y, z]: Vector): Vector => [x, -y, z]
  return {
    eye: flip(view.eye),
    forward: flip(view.forward),
    right: flip(view.right),
    up: flip(view.up),
    focal: view.focal / shrink,
    width: Math.ceil(view.width / shrink),
    height: Math.ceil(view.height / shrink),
  }
}

/** What a camera meets in each pixel. */
export interface Sight {
  /**
   * Distance along forward, not along the ray; Infinity where nothing stands.
   */
  depth: Float32Array
  /**
   * Three numbers per pixel, blended from the corners and not brought back to length 1.
   */
  normals: Float32Array
  /** -1 where nothing stands. */
  surfaces: Int16Array
}

/** The pixels that a triangle may cover. */
interface Patch {
  /** Twice the area; below zero for a triangle seen from behind. */
  area: number
  top: number
  bottom: number
  left: number
  end: number
}

/** Nothing where a triangle shows only its edge or lies outside of the picture. */
function patchOf(a: Vector, b: Vector, c: Vector, width: number, height: number): Patch | null {
  const area = (b[0] - a[0]) * (c[1] - a[1]) - (b[1] - a[1]) * (c[0] - a[0])
  if (Math.abs(area) < 1e-6) return null
  // Pixels count by their centres: a span from 2.3 to 5.4 gives 2 to 4, with centres 2.5 to 4.5.
  // The clamps keep the loops inside the arrays.
  const top = Math.max(0, Math.ceil(Math.min(a[1], b[1], c[1]) - 0.5))
  const bottom = Math.min(height - 1, Math.floor(Math.max(a[1], b[1], c[1]) - 0.5))
  const left = Math.max(0, Math.ceil(Math.min(a[0], b[0], c[0]) - 0.5))
  const end = Math.min(width - 1, Math.floor(Math.max(a[0], b[0], c[0]) - 0.5))
  return top > bottom || left > end ? null : { area, top, bottom, left, end }
}

/**
 * A triangle with a corner nearer than this is dropped whole, not cut.
 */
const NEAR = 0.15

/** The surface of the ground. */
export const FLOOR = -2

/** Draws all triangles; the nearest wins each pixel. */
export function look(mesh: Mesh, view: View): Sight {
  const { width, height, focal, eye, right, up, forward } = view
  const depth = new Float32Array(width * height).fill(Infinity)
  const normals = new Float32Array(width * height * 3)
  const surfaces = new Int16Array(width * height).fill(-1)
  const { points, normals: corners } = mesh
  const halfWidth = width / 2
  const halfHeight = height / 2
  /** Where a point appears, and one by its distance. */
  const project = (at: number): Vector => {
    const x = points[at]! - eye[0]
    const y = points[at + 1]! - eye[1]
    const z = points[at + 2]! - eye[2]
    // One by the distance changes evenly across the screen, which the distance itself does not, so
    // it can be blended linearly and inverted for each pixel.
    const near = 1 / (x * forward[0] + y * forward[1] + z * forward[2])
    return [
      halfWidth + (x * right[0] + y * right[1] + z * right[2]) * near * focal,
      halfHeight - (x * up[0] + y * up[1] + z * up[2]) * near * focal,
      near,
    ]
  }
  const isSeen = ([, , near]: Vector) => near > 0 && near <= 1 / NEAR
  for (let t = 0; t < mesh.surfaces.length; t++) {
    const at = t * 9
    const [a, b, c] = [project(at), project(at + 3), project(at + 6)]
    if (!isSeen(a) || !isSeen(b) || !isSeen(c)) continue
    const patch = patchOf(a, b, c, width, height)
    if (!patch) continue
    const { area, top, bottom, left, end } = patch
    const [ax, ay, az] = a
    const [bx, by, bz] = b
    const [cx, cy, cz] = c
    const over = 1 / area
    const surface = mesh.surfaces[t]!
    // The change of u and v per pixel to the right. Each row computes its start afresh, so
    // rounding errors do not build up down the picture.
    const stepU = (cy - ay) * over
    const stepV = -(by - ay) * over
    for (let y = top; y <= bottom; y++) {
      const px = left + 0.5 - ax
      const py = y + 0.5 - ay
      let u = (px * (cy - ay) - py * (cx - ax)) * over
      let v = ((bx - ax) * py - (by - ay) * px) * over
      let pixel = y * width + left
      for (let x = left; x <= end; x++, pixel++, u += stepU, v += stepV) {
        if (u < 0 || v < 0 || u + v > 1) continue
        const far = 1 / (az + u * (bz - az) + v * (cz - az))
        // On a tie the earlier triangle keeps the pixel.
        if (far >= depth[pixel]!) continue
        depth[pixel] = far
        surfaces[pixel] = surface
        const w = 1 - u - v
        for (let k = 0; k < 3; k++) {
          normals[pixel * 3 + k] =
            w * corners[at + k]! + u * corners[at + 3 + k]! + v * corners[at + 6 + k]!
        }
      }
    }
  }
  return { depth, normals, surfaces }
}

/** What the camera meets, with the ground below it. */
export function survey(mesh: Mesh, view: View): Sight {
  // look goes first, as layFloor compares the ground with the depths it left.
  const sight = look(mesh, view)
  layFloor(sight, view)
  return sight
}

/** Puts the ground where nothing else stands. */
function layFloor(sight: Sight, view: View) {
  const { width, height, eye, right, up, forward, focal } = view
  for (let y = 0, i = 0; y < height; y++) {
    for (let x = 0; x < width; x++, i++) {
      const u = (x + 0.5 - width / 2) / focal
      const v = (height / 2 - y - 0.5) / focal
      // The fall of the pixel's ray per unit along forward, so far is in the same measure as
      // depth. From an eye at 1.5, a value of -0.1 meets the ground at 15. Level and rising rays
      // are skipped, and so is ground beyond 60.
      const down = forward[1] + right[1] * u + up[1] * v
      if (down > -0.004) continue
      const far = -eye[1] / down
      if (far >= sight.depth[i]! || far > 60) continue
      sight.depth[i] = far
      sight.surfaces[i] = FLOOR
      sight.normals[i * 3] = 0
      sight.normals[i * 3 + 1] = 1
      sight.normals[i * 3 + 2] = 0
    }
  }
}

/** How far a light reaches: a depth picture taken from the light. */
export interface Shadow {
  size: number
  side: Vector
  above: Vector
  towards: Vector
  reach: number
  depth: Float32Array
}

const SHADOW_SIZE = 700

export function castShadow(mesh: Mesh, light: Vector, reach: number): Shadow {
  const towards = unit(light)
  // Near the vertical the usual up axis is almost parallel to the light, so the x axis steps in.
  const side = unit(cross(towards, Math.abs(towards[1]) > 0.98 ? [1, 0, 0] : [0, 1, 0]))
  const above = cross(side, towards)
  const size = SHADOW_SIZE
  const depth = new Float32Array(size * size).fill(-Infinity)
  // Fits -reach to reach into the picture: with a reach of 3.5, one unit takes 350 / 3.5 = 100
  // pixels.
  const zoom = size / 2 / reach
  const { points } = mesh
  const project = (at: number): Vector => {
    const x = points[at]!
    // The picture is centred on height 0.8. The depths include this shift too, so a point looked
    // up in them needs the same subtraction.
    const y = points[at + 1]! - 0.8
    const z = points[at + 2]!
    return [
      size / 2 + (x * side[0] + y * side[1] + z * side[2]) * zoom,
      size / 2 + (x * above[0] + y * above[1] + z * above[2]) * zoom,
      x * towards[0] + y * towards[1] + z * towards[2],
    ]
  }
  for (let t = 0; t < mesh.surfaces.length; t++) {
    const at = t * 9
    const [a, b, c] = [project(at), project(at + 3), project(at + 6)]
    const patch = patchOf(a, b, c, size, size)
    if (!patch) continue
    const { area, top, bottom, left, end } = patch
    const [ax, ay, az] = a
    const [bx, by, bz] = b
    const [cx, cy, cz] = c
    for (let y = top; y <= bottom; y++) {
      for (let x = left; x <= end; x++) {
        const px = x + 0.5 - ax
        const py = y + 0.5 - ay
        const u = (px * (cy - ay) - py * (cx - ax)) / area
        const v = ((bx - ax) * py - (by - ay) * px) / area
        if (u < 0 || v < 0 || u + v > 1) continue
        const near = az + u * (bz - az) + v * (cz - az)
        // Larger means closer to the light here, the reverse of look, hence the start at
        // -Infinity.
        if (near > depth[y * size + x]!) depth[y * size + x] = near
      }
    }
  }
  return { size, side, above, towards, reach, depth }
}
