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
  depth: Float32Array
  normals: Float32Array
  /** -1 where nothing stands. */
  surfaces: Int16Array
}

const NEAR = 0.15

/** Draws all triangles; the nearest wins each pixel. */
export function look(mesh: Mesh, view: View): Sight {
  const { width, height, focal, eye, right, up, forward } = view
  const depth = new Float32Array(width * height).fill(Infinity)
  const normals = new Float32Array(width * height * 3)
  const surfaces = new Int16Array(width * height).fill(-1)
  const { points, normals: corners } = mesh
  const halfWidth = width / 2
  const halfHeight = height / 2
  const seen = new Float64Array(9)
  for (let t = 0; t < mesh.surfaces.length; t++) {
    const at = t * 9
    let isBehind = false
    for (let k = 0; k < 3; k++) {
      const x = points[at + k * 3]! - eye[0]
      const y = points[at + k * 3 + 1]! - eye[1]
      const z = points[at + k * 3 + 2]! - eye[2]
      const far = x * forward[0] + y * forward[1] + z * forward[2]
      if (far < NEAR) isBehind = true
      const near = 1 / far
      seen[k * 3] = halfWidth + (x * right[0] + y * right[1] + z * right[2]) * near * focal
      seen[k * 3 + 1] = halfHeight - (x * up[0] + y * up[1] + z * up[2]) * near * focal
      seen[k * 3 + 2] = near
    }
    if (isBehind) continue
    const [ax, ay, az, bx, by, bz, cx, cy, cz] = seen as unknown as [
      number,
      number,
      number,
      number,
      number,
      number,
      number,
      number,
      number,
    ]
    const area = (bx - ax) * (cy - ay) - (by - ay) * (cx - ax)
    if (Math.abs(area) < 1e-6) continue
    const top = Math.max(0, Math.ceil(Math.min(ay, by, cy) - 0.5))
    const bottom = Math.min(height - 1, Math.floor(Math.max(ay, by, cy) - 0.5))
    const left = Math.max(0, Math.ceil(Math.min(ax, bx, cx) - 0.5))
    const end = Math.min(width - 1, Math.floor(Math.max(ax, bx, cx) - 0.5))
    if (top > bottom || left > end) continue
    const over = 1 / area
    const surface = mesh.surfaces[t]!
    const stepB = (cy - ay) * over
    const stepC = -(by - ay) * over
    for (let y = top; y <= bottom; y++) {
      const px = left + 0.5 - ax
      const py = y + 0.5 - ay
      let b = (px * (cy - ay) - py * (cx - ax)) * over
      let c = ((bx - ax) * py - (by - ay) * px) * over
      let pixel = y * width + left
      for (let x = left; x <= end; x++, pixel++, b += stepB, c += stepC) {
        if (b < 0 || c < 0 || b + c > 1) continue
        const far = 1 / (az + b * (bz - az) + c * (cz - az))
        if (far >= depth[pixel]!) continue
        depth[pixel] = far
        surfaces[pixel] = surface
        const a = 1 - b - c
        for (let k = 0; k < 3; k++) {
          normals[pixel * 3 + k] =
            a * corners[at + k]! + b * corners[at + 3 + k]! + c * corners[at + 6 + k]!
        }
      }
    }
  }
  return { depth, normals, surfaces }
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
  const side = unit(cross(towards, Math.abs(towards[1]) > 0.98 ? [1, 0, 0] : [0, 1, 0]))
  const above = cross(side, towards)
  const size = SHADOW_SIZE
  const depth = new Float32Array(size * size).fill(-Infinity)
  const zoom = size / 2 / reach
  const { points } = mesh
  for (let t = 0; t < mesh.surfaces.length; t++) {
    const seen: number[] = []
    for (let k = 0; k < 3; k++) {
      const at = t * 9 + k * 3
      const x = points[at]!
      const y = points[at + 1]! - 0.8
      const z = points[at + 2]!
      seen.push(
        size / 2 + (x * side[0] + y * side[1] + z * side[2]) * zoom,
        size / 2 + (x * above[0] + y * above[1] + z * above[2]) * zoom,
        x * towards[0] + y * towards[1] + z * towards[2],
      )
    }
    const [ax, ay, az, bx, by, bz, cx, cy, cz] = seen as [
      number,
      number,
      number,
      number,
      number,
      number,
      number,
      number,
      number,
    ]
    const area = (bx - ax) * (cy - ay) - (by - ay) * (cx - ax)
    if (Math.abs(area) < 1e-6) continue
    const top = Math.max(0, Math.ceil(Math.min(ay, by, cy) - 0.5))
    const bottom = Math.min(size - 1, Math.floor(Math.max(ay, by, cy) - 0.5))
    const left = Math.max(0, Math.ceil(Math.min(ax, bx, cx) - 0.5))
    const end = Math.min(size - 1, Math.floor(Math.max(ax, bx, cx) - 0.5))
    for (let y = top; y <= bottom; y++) {
      for (let x = left; x <= end; x++) {
        const px = x + 0.5 - ax
        const py = y + 0.5 - ay
        const b = (px * (cy - ay) - py * (cx - ax)) / area
        const c = ((bx - ax) * py - (by - ay) * px) / area
        if (b < 0 || c < 0 || b + c > 1) continue
        const near = az + b * (bz - az) + c * (cz - az)
        if (near > depth[y * size + x]!) depth[y * size + x] = near
      }
    }
  }
  return { size, side, above, towards, reach, depth }
}
