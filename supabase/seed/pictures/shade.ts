/*
 * Works out two kinds of darkness for a rendered view: the soft dimming where surfaces lie close
 * together, and the shadow cast by the key light. Both look at seven neighbouring samples spread
 * over a disc, and both turn that disc by a grain value so that the few samples leave noise
 * instead of bands. The first runs over the whole view at half size and blurs its result; the
 * second answers for one point at a time from a depth map drawn from the light.
 */
import { grain } from './noise'
import { dot } from './space'
import type { Shadow, Sight, View } from './view'

const TAPS = 7
const TAP_X = new Float64Array(TAPS)
const TAP_Y = new Float64Array(TAPS)
// The square root spreads the taps evenly by area instead of crowding the middle: the first lies
// at 0.29 of the radius, the last at 0.97. A step of 2.4 radians, about 137.5 degrees, keeps
// neighbours from lining up in spokes.
for (let i = 0; i < TAPS; i++) {
  const out = Math.sqrt((i + 0.6) / TAPS)
  TAP_X[i] = Math.cos(i * 2.4) * out
  TAP_Y[i] = Math.sin(i * 2.4) * out
}

/** How much each spot is hidden from the open by what is close to it, at half the size. */
export function cornersOf(sight: Sight, view: View): Float32Array {
  const { width, height, focal } = view
  // Rounding up keeps the last column of an odd width: 5 pixels give 3 cells, which read columns
  // 0, 2 and 4.
  const w = Math.ceil(width / 2)
  const h = Math.ceil(height / 2)
  const hidden = new Float32Array(w * h)
  const { right, up, forward } = view
  for (let y = 0; y < h; y++) {
    for (let x = 0; x < w; x++) {
      const i = Math.min(y * 2, height - 1) * width + Math.min(x * 2, width - 1)
      const far = sight.depth[i]!
      // Far spots and the empty background, whose depth is Infinity, keep the array's initial 0,
      // which means not hidden.
      if (far > 9) continue
      // The normal as the camera sees it.
      const n = [
        sight.normals[i * 3]!,
        sight.normals[i * 3 + 1]!,
        sight.normals[i * 3 + 2]!,
      ] as const
      let nx = dot(n, right)
      let ny = dot(n, up)
      let nz = dot(n, forward)
      // Sideways and upward offset of the pixel's ray at depth 1; multiplied by a depth it gives a
      // position before the camera. Rows grow downwards, so y is flipped.
      const vx = (x * 2 - width / 2) / focal
      const vy = (height / 2 - y * 2) / focal
      // A normal pointing along the ray faces away from the camera. It is flipped so that
      // occluders are sought on the visible side.
      if (nx * vx + ny * vy + nz > 0) [nx, ny, nz] = [-nx, -ny, -nz]
      // A radius of 0.22 in the scene, turned into pixels: a focal length of 1000 gives 110 at
      // depth 2. At depth 1 it would be 220, and the cap makes it 160.
      const reach = Math.min(160, (0.22 * focal) / far)
      const angle = grain(x * 7, y * 3) * 6.28
      const s = Math.sin(angle)
      const c = Math.cos(angle)
      let sum = 0
      for (let t = 0; t < TAPS; t++) {
        const tx = TAP_X[t]!
        const ty = TAP_Y[t]!
        const sx = (x * 2 + (tx * c - ty * s) * reach) | 0
        const sy = (y * 2 + (tx * s + ty * c) * reach) | 0
        // A skipped tap still counts in the division by TAPS, so spots beyond the picture's edge
        // act as open space.
        if (sx < 0 || sy < 0 || sx >= width || sy >= height) continue
        const there = sight.depth[sy * width + sx]!
        if (there === Infinity) continue
        const ox = ((sx - width / 2) / focal) * there - vx * far
        const oy = ((height / 2 - sy) / focal) * there - vy * far
        const oz = there - far
        const away = Math.sqrt(ox * ox + oy * oy + oz * oz) + 1e-6
        // The cosine between the normal and the direction to the neighbour. The 0.12 threshold
        // stops a flat surface from darkening itself, and the weight fades to nothing at distance
        // 0.5. A neighbour straight above at 0.1 adds 0.88 * 0.8 = 0.704.
        const above = (nx * ox + ny * oy + nz * oz) / away
        if (above > 0.12 && away < 0.5) sum += (above - 0.12) * (1 - away * 2)
      }
      hidden[y * w + x] = Math.min(0.88, (sum / TAPS) * 3.4)
    }
  }
  return smoothed(hidden, w, h)
}

function smoothed(from: Float32Array, w: number, h: number): Float32Array {
  const to = new Float32Array(from.length)
  for (let y = 0; y < h; y++) {
    for (let x = 0; x < w; x++) {
      let sum = 0
      // Four by four cells, from one before to two after, average out the noise of the turned
      // taps. Beyond the border the nearest cell is repeated, so there are 16 values everywhere
      // and the divisor holds.
      for (let oy = -1; oy <= 2; oy++) {
        const row = Math.min(h - 1, Math.max(0, y + oy)) * w
        for (let ox = -1; ox <= 2; ox++) sum += from[row + Math.min(w - 1, Math.max(0, x + ox))]!
      }
      to[y * w + x] = sum / 16
    }
  }
  return to
}

/** How much of the key light arrives, from 0 to 1. */
export function unshaded(
  shadow: Shadow,
  px: number,
  py: number,
  pz: number,
  nx: number,
  ny: number,
  nz: number,
  softness: number,
  x: number,
  y: number,
): number {
  const { size, side, above, towards, reach, depth } = shadow
  // The point is pushed off its surface along the normal so that it does not shadow itself. The
  // map is centred at height 0.8, hence the subtraction from y.
  const ox = px + nx * 0.015
  const oy = py + ny * 0.015 - 0.8
  const oz = pz + nz * 0.015
  // Map pixels per scene unit: a size of 1024 with a reach of 2 gives 256.
  const zoom = size / 2 / reach
  const u = size / 2 + (ox * side[0] + oy * side[1] + oz * side[2]) * zoom
  const v = size / 2 + (ox * above[0] + oy * above[1] + oz * above[2]) * zoom
  // Outside the map nothing is known to block the light, so the point counts as fully lit.
  if (u < 2 || v < 2 || u > size - 3 || v > size - 3) return 1
  // Grows towards the light, as the stored depths must for the comparison below: a tap is open
  // when nothing there lies nearer the light than this. The extra 0.012 absorbs rounding in the
  // map.
  const near = ox * towards[0] + oy * towards[1] + oz * towards[2] + 0.012
  const angle = grain(x, y * 5) * 6.28
  const wide = softness * zoom
  const s = Math.sin(angle) * wide
  const c = Math.cos(angle) * wide
  let open = 0
  for (let t = 0; t < TAPS; t++) {
    const tx = TAP_X[t]!
    const ty = TAP_Y[t]!
    const su = (u + tx * c - ty * s) | 0
    const sv = (v + tx * s + ty * c) | 0
    if (su < 0 || sv < 0 || su >= size || sv >= size || depth[sv * size + su]! <= near) open++
  }
  // The result moves in sevenths: five open taps give about 0.71, which makes the shadow's soft
  // edge.
  return open / TAPS
}
