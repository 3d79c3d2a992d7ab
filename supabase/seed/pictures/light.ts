/*
 * Shades what a view sees into linear colours, pixel by pixel. The shadow is cast once and serves
 * both the picture and, for a mirroring floor, a smaller view from below the ground that is shaded
 * first and then mixed into the floor. Each pixel's place is rebuilt from its depth, its surface
 * or floor gives the colour, and key, rim, surrounding light, reflections and haze are added in
 * turn. Depth and outlines go along with the colours for the development that follows.
 */
import { blurOf, LOST, type Lens } from './lens'
import type { Mesh } from './mesh'
import { hills, rough } from './noise'
import { cornersOf, unshaded } from './shade'
import { unit, type Vector } from './space'
import type { Surface } from './surfaces'
import { paintFloor, paintPattern, type Floor } from './textures'
import { castShadow, FLOOR, look, mirrored, type Shadow, type Sight, type View } from './view'

export interface Lighting {
  /**
   * Points from the scene towards the light. Shading brings it to unit length, as it does with the
   * rim; the sun's direction is used as given and so has to be a unit vector already.
   */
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
  /**
   * Density of the haze per unit of distance beyond 4: at 0.05, something 14 away takes on 39% of
   * the horizon's colour.
   */
  haze: number
  /** How soft the shadows are. */
  softness: number
}

export interface Exposure {
  color: Float32Array
  /**
   * Measured along the view's forward direction, not along the ray; Infinity where only the
   * backdrop is seen.
   */
  depth: Float32Array
  /** 1 along the outlines of things. */
  edges: Uint8Array
}

/** A white card beside the camera gives back some of the key light. */
const REFLECTOR = 0.13
const SHADOW_REACH = 2.6
/**
 * An opening of 0 gives no blur at any distance, so every pixel of the reflection is shaded by
 * itself.
 */
const PINHOLE: Lens = { focus: 1, opening: 0 }

/** Takes the picture in linear colours; the lens only blurs it later, but lost detail is spared. */
export function expose(
  mesh: Mesh,
  surfaces: Surface[],
  view: View,
  sight: Sight,
  lighting: Lighting,
  floor: Floor,
  lens: Lens,
): Exposure {
  const shadow = castShadow(mesh, lighting.key, SHADOW_REACH)
  const shade = (from: View, seen: Sight, through: Lens, reflection?: Float32Array) =>
    shadeAll(seen, surfaces, from, lighting, floor, shadow, through, reflection)
  let reflection: Float32Array | undefined
  if (floor.mirror > 0) {
    const below = mirrored(view, 2)
    // Shaded without a reflection of its own, so the floor doesn't mirror itself again.
    reflection = shade(below, look(mesh, below), PINHOLE)
    if (floor.kind !== 'plain') smear(reflection, below.width)
  }
  const color = shade(view, sight, lens, reflection)
  return { color, depth: sight.depth, edges: outlines(sight, view.width) }
}

/** Rough ground draws reflections out towards the viewer. */
function smear(color: Float32Array, width: number) {
  const row = width * 3
  for (let pass = 0; pass < 2; pass++) {
    for (let i = 0; i < row; i++) {
      let kept = color[i]!
      for (let at = i + row; at < color.length; at += row) {
        // Each row keeps 86% of what came before, so a light fades to about 22% after ten rows.
        // The cap at 2.5 stops lamps from drawing long streaks. The run back up spreads the light
        // the other way.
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
  sight: Sight,
  surfaces: Surface[],
  view: View,
  lighting: Lighting,
  floor: Floor,
  shadow: Shadow,
  lens: Lens,
  reflection?: Float32Array,
): Float32Array {
  // Only the mirrored view looks from below the ground. It goes without the darkening in corners.
  const isMirror = view.eye[1] < 0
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
      const far = depth[i]!
      // The upper left pixel of a block of two by two. It comes earlier in this scan and is itself
      // always shaded, so its colour is ready to copy. At width 100, x 5 and y 3 lead from 305 to
      // 204.
      const first = i - (x & 1) - (y & 1) * width
      if (first !== i && blurOf(lens, far) > LOST && blurOf(lens, depth[first]!) > LOST) {
        // Of four pixels that the lens will mix, one is enough.
        color[i * 3] = color[first * 3]!
        color[i * 3 + 1] = color[first * 3 + 1]!
        color[i * 3 + 2] = color[first * 3 + 2]!
        continue
      }
      const u = (x + 0.5 - width / 2) / focal
      const v = (height / 2 - y - 0.5) / focal
      let dx = forward[0] + right[0] * u + up[0] * v
      let dy = forward[1] + right[1] * u + up[1] * v
      let dz = forward[2] + right[2] * u + up[2] * v
      const long = Math.sqrt(dx * dx + dy * dy + dz * dz)
      if (far === Infinity) {
        backdrop(lighting, dx / long, dy / long, dz / long, rgb)
        color[i * 3] = rgb[0]
        color[i * 3 + 1] = rgb[1]
        color[i * 3 + 2] = rgb[2]
        continue
      }
      // The ray still has its full length here, with a forward part of 1, which fits a depth
      // measured along forward. Only afterwards is it turned round and made a unit vector towards
      // the viewer.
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
      // Normals are turned to the viewer, so thin things such as cloth are lit correctly from both
      // sides.
      const turn = facing < 0 ? -size : size
      nx *= turn
      ny *= turn
      nz *= turn
      facing = Math.abs(facing)

      const number = sight.surfaces[i]!
      const surface = number === FLOOR ? undefined : surfaces[number]!
      let gloss = surface ? surface.gloss : floor.mirror * 0.5
      const metal = surface ? surface.metal : 0
      if (surface) {
        rgb[0] = surface.color[0]
        rgb[1] = surface.color[1]
        rgb[2] = surface.color[2]
        if (surface.pattern) paintPattern(surface, px, py, pz, nx, ny, nz, rgb)
      } else gloss = paintFloor(floor, px, pz, rgb, gloss)

      // The darkening is stored at half size, hence the shifts; 1 means fully open to the
      // surrounding light.
      const open = corners ? 1 - corners[(y >> 1) * half + (x >> 1)]! : 1
      const soft = surface ? surface.soft : 0
      const towards = nx * key[0] + ny * key[1] + nz * key[2]
      // Soft surfaces catch light a little beyond the edge of shadow. With soft 0.5, a value of
      // -0.1 becomes 0.083, while full light stays at 1.
      const wrapped = Math.max(0, (towards + soft * 0.4) / (1 + soft * 0.4))
      // Looks up the shadow only where the key light can reach the surface at all.
      const lit =
        wrapped > 0
          ? wrapped * unshaded(shadow, px, py, pz, nx, ny, nz, lighting.softness, x, y)
          : 0
      const edge = Math.max(0, nx * rim[0] + ny * rim[1] + nz * rim[2])
      const sky = 0.5 + 0.5 * ny

      // Highlights: the key and rim lights, and what surrounds the scene.
      const shine = 4 + gloss * gloss * 180
      // Tied to lit, so no highlight appears in shadow and it fades in at the shadow's edge.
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
        // Metal tints its reflections with its own colour; other surfaces reflect the light's
        // colour unchanged.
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
        // Added regardless of light and shadow, so lamps shine in the dark too.
        if (surface?.glow) sum += own * surface.glow
        rgb[k] = sum
      }
      if (!surface && reflection) {
        const wobble = floor.kind === 'plain' ? 0 : (hills(px * 9, pz * 9) - 0.5) * 10
        const rx2 = Math.min(half - 1, Math.max(0, (x + wobble) >> 1))
        // The reflection is half as wide and high, so positions are halved and kept inside it. On
        // uneven ground they are shifted first, which ripples the image.
        const at = (Math.min((height >> 1) - 1, Math.max(0, (y + wobble) >> 1)) * half + rx2) * 3
        const wet =
          floor.kind === 'plain'
            ? 1
            : Math.min(1, Math.max(0, rough(px * 1.3 + 40, pz * 1.3) * 3.2 - 1.1))
        // Looking straight down, 22% of the mirror strength applies; at a grazing angle all of it
        // does.
        const amount = floor.mirror * wet * (0.22 + 0.78 * away * away * away)
        for (let k = 0; k < 3; k++)
          rgb[k] = rgb[k]! * (1 - amount * 0.6) + reflection[at + k]! * amount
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
          // The colour is copied first because backdrop overwrites rgb. With a bend of 5 the
          // change starts 5 from the middle, is half done at 8 and complete at 11.
          const [r, g, b] = rgb
          // The direction was turned towards the viewer, so it is negated again; a height of 0
          // gives the colour at the horizon.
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
  return color
}

/** Pixels beside which another surface begins, or one turns sharply away. */
function outlines({ surfaces, normals, depth }: Sight, width: number): Uint8Array {
  const edges = new Uint8Array(surfaces.length)
  for (let i = 0; i < surfaces.length - width; i++) {
    // Visits just two neighbours, to the right and below; the others were compared when they were
    // i. Two pixels of backdrop give Infinity - Infinity, which is NaN and so counts as no step in
    // depth.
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
  // Dull surfaces see the boxes with wide, soft borders: 0.5 at gloss 0 and 0.08 at gloss 1. It
  // has to stay above 0 because step divides by it.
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
  // The zenith's colour is reached where y is about 0.53, well before straight up.
  const high = Math.min(1, Math.max(0, y * 1.9)) ** 0.75
  const { horizon, zenith, sun, sunColor } = lighting
  let glow = 0
  if (sun && sunColor) {
    const near = Math.max(0, x * sun[0] + y * sun[1] + z * sun[2])
    // A wide, faint halo and a narrow, strong core around the sun.
    glow = near ** 10 * 0.5 + near ** 60 * 0.7
  }
  for (let k = 0; k < 3; k++) {
    rgb[k] = horizon[k]! + (zenith[k]! - horizon[k]!) * high + (sunColor?.[k] ?? 0) * glow
  }
}
