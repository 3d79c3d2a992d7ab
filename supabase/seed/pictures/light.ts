import { grain, hills, rough } from './noise'
import { dot, unit, type Vector } from './space'
import type { Surface } from './surfaces'
import { castShadow, look, mirrored, type Shadow, type Sight, type View } from './view'
import type { Mesh } from './mesh'

export type FloorKind = 'plain' | 'wood' | 'concrete' | 'grass' | 'snow' | 'sand' | 'asphalt'

export interface Floor {
  kind: FloorKind
  color: Vector
  second: Vector
  /** How clearly it mirrors what stands on it. */
  mirror: number
  /** The picture's edge lies in the backdrop where a paper bends up; 0 for open ground. */
  bend?: number
}

export interface Lighting {
  key: Vector
  keyColor: Vector
  rim: Vector
  rimColor: Vector
  /** Light from above and from below. */
  sky: Vector
  ground: Vector
  /** What stands behind everything, from the horizon up. */
  horizon: Vector
  zenith: Vector
  /** Where the backdrop shines, and how strongly. */
  sun?: Vector
  sunColor?: Vector
  haze: number
  /** How soft the shadows are. */
  softness: number
}

export interface Exposure {
  color: Float32Array
  depth: Float32Array
  /** 1 along the outlines of things. */
  edges: Uint8Array
}

/** A white card beside the camera gives back some of the key light. */
const REFLECTOR = 0.13
const SHADOW_REACH = 2.6
const FLOOR = -2

/** Takes the picture without a lens: sharp everywhere, in linear colours. */
export function expose(
  mesh: Mesh,
  surfaces: Surface[],
  view: View,
  lighting: Lighting,
  floor: Floor,
): Exposure {
  const shadow = castShadow(mesh, lighting.key, SHADOW_REACH)
  const reflection =
    floor.mirror > 0
      ? shadeAll(mesh, surfaces, mirrored(view, 2), lighting, floor, shadow)
      : undefined
  if (reflection && floor.kind !== 'plain') smear(reflection.color, Math.ceil(view.width / 2))
  return shadeAll(mesh, surfaces, view, lighting, floor, shadow, reflection)
}

/** Rough ground draws reflections out towards the viewer. */
function smear(color: Float32Array, width: number) {
  const row = width * 3
  for (let pass = 0; pass < 2; pass++) {
    for (let i = 0; i < row; i++) {
      let kept = color[i]!
      for (let at = i + row; at < color.length; at += row) {
        kept = kept * 0.86 + Math.min(color[at]!, 2.5) * 0.14
        color[at] = kept
      }
      for (let at = color.length - row + i; at >= 0; at -= row) {
        kept = kept * 0.8 + color[at]! * 0.2
        color[at] = kept
      }
    }
  }
}

function shadeAll(
  mesh: Mesh,
  surfaces: Surface[],
  view: View,
  lighting: Lighting,
  floor: Floor,
  shadow: Shadow,
  reflection?: Exposure,
): Exposure {
  const sight = look(mesh, view)
  const isMirror = view.eye[1] < 0
  if (!isMirror) layFloor(sight, view)
  const { width, height, eye, right, up, forward, focal } = view
  const { depth, normals } = sight
  const color = new Float32Array(width * height * 3)
  const corners = isMirror ? undefined : cornersOf(sight, view)
  const key = unit(lighting.key)
  const rim = unit(lighting.rim)
  const rgb: [number, number, number] = [0, 0, 0]
  const half = Math.ceil(width / 2)
  for (let y = 0, i = 0; y < height; y++) {
    for (let x = 0; x < width; x++, i++) {
      const u = (x + 0.5 - width / 2) / focal
      const v = (height / 2 - y - 0.5) / focal
      let dx = forward[0] + right[0] * u + up[0] * v
      let dy = forward[1] + right[1] * u + up[1] * v
      let dz = forward[2] + right[2] * u + up[2] * v
      const far = depth[i]!
      const long = Math.sqrt(dx * dx + dy * dy + dz * dz)
      if (far === Infinity) {
        backdrop(lighting, dx / long, dy / long, dz / long, rgb)
        color[i * 3] = rgb[0]
        color[i * 3 + 1] = rgb[1]
        color[i * 3 + 2] = rgb[2]
        continue
      }
      const px = eye[0] + dx * far
      const py = eye[1] + dy * far
      const pz = eye[2] + dz * far
      dx /= -long
      dy /= -long
      dz /= -long
      let nx = normals[i * 3]!
      let ny = normals[i * 3 + 1]!
      let nz = normals[i * 3 + 2]!
      const size = 1 / (Math.sqrt(nx * nx + ny * ny + nz * nz) || 1)
      let facing = (nx * dx + ny * dy + nz * dz) * size
      const turn = facing < 0 ? -size : size
      nx *= turn
      ny *= turn
      nz *= turn
      facing = Math.abs(facing)

      const number = sight.surfaces[i]!
      const surface = number === FLOOR ? undefined : surfaces[number]!
      let gloss = surface ? surface.gloss : floor.mirror * 0.5
      const metal = surface?.metal ?? 0
      if (surface) {
        rgb[0] = surface.color[0]
        rgb[1] = surface.color[1]
        rgb[2] = surface.color[2]
        if (surface.pattern) paintPattern(surface, px, py, pz, nx, ny, nz, rgb)
      } else gloss = paintFloor(floor, px, pz, rgb, gloss)

      const open = corners ? 1 - corners[(y >> 1) * half + (x >> 1)]! : 1
      const soft = surface?.soft ?? 0
      const towards = nx * key[0] + ny * key[1] + nz * key[2]
      const wrapped = Math.max(0, (towards + soft * 0.4) / (1 + soft * 0.4))
      const lit =
        wrapped > 0
          ? wrapped * unshaded(shadow, px, py, pz, nx, ny, nz, lighting.softness, x, y)
          : 0
      const edge = Math.max(0, nx * rim[0] + ny * rim[1] + nz * rim[2])
      const sky = 0.5 + 0.5 * ny

      // Highlights: the key and rim lights, and what surrounds the scene.
      const shine = 4 + gloss * gloss * 180
      const keyGlint =
        glint(nx, ny, nz, dx, dy, dz, key, shine) * (lit > 0 ? Math.min(1, lit * 3) : 0)
      const rimGlint = glint(nx, ny, nz, dx, dy, dz, rim, shine)
      const away = 1 - facing
      const fresnel =
        (0.035 + metal * 0.5 + (1 - metal * 0.5) * away * away * away * away * away * 0.6) *
        (0.15 + gloss)
      const reflect = 2 * (nx * dx + ny * dy + nz * dz)
      const ry = reflect * ny - dy
      const rx = reflect * nx - dx
      const around = surface ? room(rx, ry, gloss) : 0
      const strength = gloss * (0.25 + metal * 0.9)

      for (let k = 0; k < 3; k++) {
        const own = rgb[k]!
        const body = own * (1 - metal * 0.75)
        const ambient =
          (lighting.ground[k]! +
            (lighting.sky[k]! - lighting.ground[k]!) * sky +
            REFLECTOR * lighting.keyColor[k]! * facing) *
          open
        const mirror = metal ? own * metal + 1 - metal : 1
        let sum =
          body *
            (ambient +
              lighting.keyColor[k]! * lit +
              lighting.rimColor[k]! * edge * (0.35 + 0.65 * open)) +
          mirror *
            (strength * (lighting.keyColor[k]! * keyGlint + lighting.rimColor[k]! * rimGlint) +
              fresnel * (lighting.sky[k]! * 1.6 + lighting.keyColor[k]! * 0.35) * around * open)
        if (soft) sum += own * soft * 0.12 * lighting.keyColor[k]! * open
        if (surface?.glow) sum += own * surface.glow
        rgb[k] = sum
      }
      if (!surface && reflection) {
        const wobble = floor.kind === 'plain' ? 0 : (hills(px * 9, pz * 9) - 0.5) * 10
        const rx2 = Math.min(half - 1, Math.max(0, (x + wobble) >> 1))
        const at = (Math.min((height >> 1) - 1, Math.max(0, (y + wobble) >> 1)) * half + rx2) * 3
        const wet =
          floor.kind === 'plain'
            ? 1
            : Math.min(1, Math.max(0, rough(px * 1.3 + 40, pz * 1.3) * 3.2 - 1.1))
        const amount = floor.mirror * wet * (0.22 + 0.78 * away * away * away)
        for (let k = 0; k < 3; k++)
          rgb[k] = rgb[k]! * (1 - amount * 0.6) + reflection.color[at + k]! * amount
      }
      const fog = 1 - Math.exp(-lighting.haze * Math.max(0, far - 4))
      if (fog > 0.002) {
        for (let k = 0; k < 3; k++) rgb[k] = rgb[k]! * (1 - fog) + lighting.horizon[k]! * fog
      }
      if (!surface && floor.bend) {
        // Studio paper bends up into the backdrop without an edge.
        const back = Math.min(
          1,
          Math.max(0, (Math.hypot(px, pz) - floor.bend) / (floor.bend * 1.2)),
        )
        if (back > 0) {
          const [r, g, b] = rgb
          backdrop(lighting, -dx, 0, -dz, rgb)
          const t = back * back * (3 - 2 * back)
          rgb[0] = r + (rgb[0] - r) * t
          rgb[1] = g + (rgb[1] - g) * t
          rgb[2] = b + (rgb[2] - b) * t
        }
      }
      color[i * 3] = rgb[0]
      color[i * 3 + 1] = rgb[1]
      color[i * 3 + 2] = rgb[2]
    }
  }
  return { color, depth, edges: isMirror ? new Uint8Array() : outlines(sight, width) }
}

/** Pixels beside which another surface begins, or one turns sharply away. */
function outlines({ surfaces, normals, depth }: Sight, width: number): Uint8Array {
  const edges = new Uint8Array(surfaces.length)
  for (let i = 0; i < surfaces.length - width; i++) {
    for (let j = i + 1; j <= i + width; j += width - 1) {
      const isOther =
        surfaces[i] !== surfaces[j] ||
        Math.abs(depth[i]! - depth[j]!) > 0.03 ||
        Math.abs(normals[i * 3]! - normals[j * 3]!) +
          Math.abs(normals[i * 3 + 1]! - normals[j * 3 + 1]!) >
          0.4
      if (isOther && surfaces[i] !== -1) edges[i] = edges[j] = 1
    }
  }
  return edges
}

/** Puts the ground where nothing else stands. */
function layFloor(sight: Sight, view: View) {
  const { width, height, eye, right, up, forward, focal } = view
  for (let y = 0, i = 0; y < height; y++) {
    for (let x = 0; x < width; x++, i++) {
      const u = (x + 0.5 - width / 2) / focal
      const v = (height / 2 - y - 0.5) / focal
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

const TAPS = 7
const TAP_X = new Float64Array(TAPS)
const TAP_Y = new Float64Array(TAPS)
for (let i = 0; i < TAPS; i++) {
  const out = Math.sqrt((i + 0.6) / TAPS)
  TAP_X[i] = Math.cos(i * 2.4) * out
  TAP_Y[i] = Math.sin(i * 2.4) * out
}

/** How much each spot is hidden from the open by what is close to it, at half the size. */
function cornersOf(sight: Sight, view: View): Float32Array {
  const { width, height, focal } = view
  const w = Math.ceil(width / 2)
  const h = Math.ceil(height / 2)
  const hidden = new Float32Array(w * h)
  const { right, up, forward } = view
  for (let y = 0; y < h; y++) {
    for (let x = 0; x < w; x++) {
      const i = Math.min(y * 2, height - 1) * width + Math.min(x * 2, width - 1)
      const far = sight.depth[i]!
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
      const vx = (x * 2 - width / 2) / focal
      const vy = (height / 2 - y * 2) / focal
      if (nx * vx + ny * vy + nz > 0) [nx, ny, nz] = [-nx, -ny, -nz]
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
        if (sx < 0 || sy < 0 || sx >= width || sy >= height) continue
        const there = sight.depth[sy * width + sx]!
        if (there === Infinity) continue
        const ox = ((sx - width / 2) / focal) * there - vx * far
        const oy = ((height / 2 - sy) / focal) * there - vy * far
        const oz = there - far
        const away = Math.sqrt(ox * ox + oy * oy + oz * oz) + 1e-6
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
function unshaded(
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
  const ox = px + nx * 0.015
  const oy = py + ny * 0.015 - 0.8
  const oz = pz + nz * 0.015
  const zoom = size / 2 / reach
  const u = size / 2 + (ox * side[0] + oy * side[1] + oz * side[2]) * zoom
  const v = size / 2 + (ox * above[0] + oy * above[1] + oz * above[2]) * zoom
  if (u < 2 || v < 2 || u > size - 3 || v > size - 3) return 1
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
  return open / TAPS
}

function glint(
  nx: number,
  ny: number,
  nz: number,
  dx: number,
  dy: number,
  dz: number,
  light: Vector,
  shine: number,
): number {
  const hx = light[0] + dx
  const hy = light[1] + dy
  const hz = light[2] + dz
  const size = Math.sqrt(hx * hx + hy * hy + hz * hz) || 1
  const along = (nx * hx + ny * hy + nz * hz) / size
  // Close to a power, at a fraction of its price.
  const near = 1 - (1 - along) * shine * 0.25
  return near > 0 ? near * near * near * near * (0.3 + shine * 0.018) : 0
}

/** Soft boxes above and beside the scene, as shiny things mirror them. */
function room(rx: number, ry: number, gloss: number): number {
  const edge = 0.5 - gloss * 0.42
  const box = step(0.45, ry, edge) * (1 - step(0.86, ry, edge)) * (0.6 + 0.4 * step(-0.2, rx, edge))
  const strip = step(0.62, rx, edge) * (1 - step(0.9, rx, edge))
  return 0.35 + 0.35 * Math.max(0, ry) + box * 1.7 + strip * 1.1
}

function step(low: number, value: number, edge: number): number {
  const t = (value - low + edge) / (2 * edge)
  return t < 0 ? 0 : t > 1 ? 1 : t
}

function backdrop(
  lighting: Lighting,
  x: number,
  y: number,
  z: number,
  rgb: [number, number, number],
) {
  const high = Math.min(1, Math.max(0, y * 1.9)) ** 0.75
  const { horizon, zenith, sun, sunColor } = lighting
  let glow = 0
  if (sun && sunColor) {
    const near = Math.max(0, x * sun[0] + y * sun[1] + z * sun[2])
    glow = near ** 10 * 0.5 + near ** 60 * 0.7
  }
  for (let k = 0; k < 3; k++) {
    rgb[k] = horizon[k]! + (zenith[k]! - horizon[k]!) * high + (sunColor?.[k] ?? 0) * glow
  }
}

function paintFloor(
  floor: Floor,
  x: number,
  z: number,
  rgb: [number, number, number],
  gloss: number,
): number {
  const { color, second, kind } = floor
  let t = 0
  let bright = 1
  if (kind === 'plain') t = 0
  else if (kind === 'wood') {
    const plank = Math.floor(z / 0.62)
    const fibre = rough(x * 1.1 + plank * 31, z * 22)
    t = fibre * 0.8 + grain(plank, 7) * 0.35
    const gap = Math.abs(z / 0.62 - plank - 0.5)
    bright = gap > 0.488 ? 0.35 : 0.92 + hills(x * 40, z * 160) * 0.16
  } else if (kind === 'grass') {
    t = rough(x * 3, z * 3)
    bright = 0.45 + rough(x * 38, z * 38) * 1.15
  } else if (kind === 'snow') {
    t = rough(x * 1.4, z * 1.4) * 0.7
    bright =
      0.86 +
      hills(x * 30, z * 30) * 0.16 +
      (grain(Math.floor(x * 220), Math.floor(z * 220)) > 0.992 ? 0.9 : 0)
  } else if (kind === 'sand') {
    t = rough(x * 1.8, z * 1.8)
    bright =
      0.8 +
      Math.sin(x * 7 + z * 21 + hills(x * 2, z * 2) * 7) * 0.07 +
      grain(Math.floor(x * 160), Math.floor(z * 160)) * 0.22
  } else {
    t = rough(x * 2.2, z * 2.2)
    bright =
      0.72 + rough(x * 14, z * 14) * 0.4 + grain(Math.floor(x * 130), Math.floor(z * 130)) * 0.14
    if (kind === 'concrete') {
      const crack = Math.abs(rough(x * 1.7 + 9, z * 1.7) - 0.5)
      if (crack < 0.012) bright *= 0.45
    }
  }
  for (let k = 0; k < 3; k++) rgb[k] = (color[k]! + (second[k]! - color[k]!) * t) * bright
  return gloss
}

function paintPattern(
  surface: Surface,
  x: number,
  y: number,
  z: number,
  nx: number,
  ny: number,
  nz: number,
  rgb: [number, number, number],
) {
  const across = Math.abs(nx) > Math.abs(nz) ? z : x
  let by = 1
  if (surface.pattern === 'windows') {
    const column = Math.floor(across * 3.2)
    const row = Math.floor(y * 2.6)
    const u = across * 3.2 - column
    const v = y * 2.6 - row
    const isPane = Math.abs(ny) < 0.5 && u > 0.2 && u < 0.8 && v > 0.25 && v < 0.75
    if (isPane && grain(column * 3 + 5, row * 7 + Math.round(nx * 3 + 9)) > 0.52) {
      const warm = grain(column + 11, row + 3)
      rgb[0] = 1.5
      rgb[1] = 0.8 + warm * 0.6
      rgb[2] = 0.3 + warm * 1.1
      by = 1.5
    } else by = isPane ? 0.6 : 1
  } else if (surface.pattern === 'panels') by = 0.9 + hills(x * 5 + y * 3, y * 5 - z * 4) * 0.18
  else if (surface.pattern === 'stone') by = 0.55 + rough((across + nx) * 6, y * 6) * 0.85
  else if (surface.pattern === 'bark') by = 0.5 + rough(across * 16, y * 3) * 0.9
  else if (surface.pattern === 'wood') by = 0.75 + rough(across * 3, y * 26) * 0.45
  for (let k = 0; k < 3; k++) rgb[k] = rgb[k]! * by
}
