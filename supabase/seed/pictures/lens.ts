/*
 * Turns an exposure of linear colours and depths into the bytes of a finished picture. It first
 * collects a weighted background and a glow at a quarter of the size, then blurs the full-size
 * colours in place according to depth, adds the specks and finally applies tone, colour casts,
 * grain and smoothed outlines. The small images have to be made before the colours are
 * overwritten. The blur measure is shared with the shading step, which uses it to save work where
 * detail will be lost.
 */
import type { Random } from '../random'

import type { Exposure } from './light'
import { grain } from './noise'
import { dot, subtract, type Vector } from './space'
import type { View } from './view'

/** A point of light or a flake in the air: out of focus it becomes a disc. */
export interface Speck {
  at: Vector
  color: Vector
  size: number
}

export interface Lens {
  /** How far away things are sharp. */
  focus: number
  /** Its opening in pixels. */
  opening: number
}

/** How many pixels wide a lens makes a point that is so far away. */
export const blurOf = ({ focus, opening }: Lens, far: number): number =>
  Math.max(0, Math.abs(1 / focus - (far === Infinity ? 0 : 1 / far)) * opening - 1.8)

/** From here on nothing is left of a point's own colour, but only of its surroundings'. */
export const LOST = 4

export interface Development {
  brightness: number
  contrast: number
  saturation: number
  /** Colour casts of the dark and of the bright parts. */
  shadows: Vector
  highlights: Vector
  vignette: number
}

/**
 * The shifts by 2 in develop and finish divide by this same 4, so they have to change together.
 */
const SMALL = 4

/** What the lens and the development make of an exposure: depth of field, glow, colours, grain. */
export function develop(
  exposure: Exposure,
  view: View,
  lens: Lens,
  specks: Speck[],
  style: Development,
  random: Random,
): Buffer {
  const { color, depth } = exposure
  const { width, height } = view

  const w = Math.ceil(width / SMALL)
  const h = Math.ceil(height / SMALL)
  // Four numbers per cell: three weighted colours and the sum of their weights.
  const back = new Float32Array(w * h * 4)
  // The fourth number stays 0 here, so blurred skips its division and the halo remains an amount
  // of light to add, not an average.
  const glow = new Float32Array(w * h * 4)
  for (let y = 0; y < h * SMALL && y < height; y++) {
    for (let x = 0; x < width; x++) {
      const i = y * width + x
      const to = ((y >> 2) * w + (x >> 2)) * 4
      // Sharp things keep their colours to themselves.
      const far = depth[i]!
      const blur = blurOf(lens, far)
      // Nearly sharp things in front of the focus would otherwise bleed into the blurred
      // background as a fringe. Their weight isn't 0, so a cell filled by them alone still has a
      // colour. Elsewhere a blur of 3 gives 0.602, and the weight is full from about 5.
      const weight = far < lens.focus * 0.98 && blur < 2 ? 0.0005 : Math.min(1, 0.002 + blur / 5)
      const r = color[i * 3]!
      const g = color[i * 3 + 1]!
      const b = color[i * 3 + 2]!
      // The cap at 6 keeps a single very bright pixel from taking over its whole cell.
      back[to] = back[to]! + Math.min(r, 6) * weight
      back[to + 1] = back[to + 1]! + Math.min(g, 6) * weight
      back[to + 2] = back[to + 2]! + Math.min(b, 6) * weight
      back[to + 3] = back[to + 3]! + weight
      const bright = Math.max(0, Math.max(r, g, b) - 1.4) / 60
      if (bright > 0) {
        glow[to] = glow[to]! + Math.min(r, 5) * bright
        glow[to + 1] = glow[to + 1]! + Math.min(g, 5) * bright
        glow[to + 2] = glow[to + 2]! + Math.min(b, 5) * bright
      }
    }
  }
  const levels = [1, 3, 7].map((radius) => blurred(back, w, h, radius, 4))
  const halo = blurred(glow, w, h, 5, 6)

  for (let y = 0, i = 0; y < height; y++) {
    for (let x = 0; x < width; x++, i++) {
      const blur = blurOf(lens, depth[i]!)
      if (blur <= 0.5) continue
      // From one level of blur to the next.
      const place = blur < LOST ? 0 : blur < 12 ? (blur - 4) / 8 : Math.min(2, 1 + (blur - 12) / 18)
      // Stops at 1 so that low + 1 is still a level; at place 2 the mix below takes all of level
      // 2.
      const low = Math.min(1, Math.floor(place))
      // Rises from 0 at a blur of 0.5 to 1 at LOST. The 0.5 and 3.5 add up to LOST, so a change to
      // it needs both, or the picture jumps there.
      const sharp = blur < LOST ? (blur - 0.5) / 3.5 : 1
      for (let k = 0; k < 3; k++) {
        const a = sample(levels[low]!, w, h, x, y, k)
        const b = sample(levels[low + 1]!, w, h, x, y, k)
        const soft = a + (b - a) * (place - low)
        color[i * 3 + k] = color[i * 3 + k]! * (1 - sharp) + soft * sharp
      }
    }
  }
  // Specks come after the blur because they bring their own discs, which would otherwise be
  // blurred twice.
  for (const speck of specks) drawSpeck(exposure, view, speck, lens)
  return finish(exposure, halo, view, style, random.whole(0, 255))
}

/** Box blurs, along rows and columns in turn, make a round one. Sums with weights come out as plain colours. */
function blurred(
  from: Float32Array,
  w: number,
  h: number,
  radius: number,
  passes: number,
): Float32Array {
  // Works on a copy, so the caller's image stays as it was. An even number of passes blurs rows
  // and columns equally often.
  let a = Float32Array.from(from)
  let b = new Float32Array(from.length)
  for (let pass = 0; pass < passes; pass++) {
    const isRow = pass % 2 === 0
    const [lines, length] = isRow ? [h, w] : [w, h]
    const [line, step] = isRow ? [w * 4, 4] : [4, w * 4]
    for (let l = 0; l < lines; l++) {
      for (let k = 0; k < 4; k++) {
        const start = l * line + k
        // Positions beyond the ends repeat the outermost cell, so borders don't darken.
        const at = (n: number) => a[start + Math.min(length - 1, Math.max(0, n)) * step]!
        let sum = 0
        for (let n = -radius; n <= radius; n++) sum += at(n)
        for (let n = 0; n < length; n++) {
          b[start + n * step] = sum / (2 * radius + 1)
          // Slides the window by one cell, adding the one that enters and dropping the one that
          // leaves, so the cost doesn't grow with the radius.
          sum += at(n + radius + 1) - at(n - radius)
        }
      }
    }
    ;[a, b] = [b, a]
  }
  for (let i = 0; i < a.length; i += 4) {
    const weight = a[i + 3]!
    if (weight > 0) for (let k = 0; k < 3; k++) a[i + k] = a[i + k]! / weight
  }
  return a
}

function sample(
  image: Float32Array,
  w: number,
  h: number,
  x: number,
  y: number,
  k: number,
): number {
  // The limit of w - 1.001 keeps the right neighbour inside: with 100 columns, left is at most 98
  // and left + 1 is 99.
  const u = Math.min(w - 1.001, Math.max(0, (x + 0.5) / SMALL - 0.5))
  const v = Math.min(h - 1.001, Math.max(0, (y + 0.5) / SMALL - 0.5))
  const left = Math.floor(u)
  const top = Math.floor(v)
  const at = (top * w + left) * 4 + k
  const s = u - left
  const t = v - top
  const above = image[at]! * (1 - s) + image[at + 4]! * s
  const below = image[at + w * 4]! * (1 - s) + image[at + w * 4 + 4]! * s
  return above * (1 - t) + below * t
}

function drawSpeck({ color, depth }: Exposure, view: View, speck: Speck, lens: Lens) {
  const { width, height, focal } = view
  const from = subtract(speck.at, view.eye)
  const far = dot(from, view.forward)
  // Leaves out what is behind the eye or very close to it, where the division by far would blow
  // up.
  if (far < 0.3) return
  const cx = width / 2 + (dot(from, view.right) / far) * focal
  const cy = height / 2 - (dot(from, view.up) / far) * focal
  const own = (speck.size / far) * focal
  const radius = Math.min(own + blurOf(lens, far) * 0.62, width * 0.09)
  // The same light on a larger disc.
  const strength = Math.min(1, Math.max(0.1, (own / radius) ** 2 * 6))
  for (let y = Math.max(0, Math.floor(cy - radius)); y <= Math.min(height - 1, cy + radius); y++) {
    for (let x = Math.max(0, Math.floor(cx - radius)); x <= Math.min(width - 1, cx + radius); x++) {
      const away = Math.hypot(x - cx, y - cy) / radius
      const i = y * width + x
      if (away > 1 || depth[i]! < far) continue
      const edge = Math.min(1, (1 - away) * radius * 0.7)
      // The disc is a little brighter towards its rim: 0.72 in the middle, 1 at the edge before
      // the fade.
      const amount = strength * edge * (0.72 + 0.28 * away ** 4)
      for (let k = 0; k < 3; k++) color[i * 3 + k] = color[i * 3 + k]! + speck.color[k]! * amount
    }
  }
}

/** From light to film: a soft shoulder, so that bright parts run out slowly. */
const film = new Float32Array(4097)
for (let i = 0; i <= 4096; i++) {
  const light = i / 512
  film[i] = (light * (2.51 * light + 0.03)) / (light * (2.43 * light + 0.59) + 0.14)
}

/** From film to the bytes of the picture, with a contrast around the middle grey. */
function bytesOf(contrast: number): Uint8Array {
  return Uint8Array.from({ length: 4097 }, (_, i) => {
    const seen = (i / 4096) ** (1 / 2.2)
    // The added term is 0 at black, middle and white, so contrast moves only the tones between.
    // With contrast 1.2, 0.75 becomes 0.7875.
    const steep = seen + (seen - 0.5) * (contrast - 1) * 4 * seen * (1 - seen)
    return Math.round(255 * Math.min(1, Math.max(0, steep)))
  })
}

function finish(
  exposure: Exposure,
  halo: Float32Array,
  view: View,
  style: Development,
  seed: number,
): Buffer {
  const { color } = exposure
  const { width, height } = view
  const w = Math.ceil(width / SMALL)
  const h = Math.ceil(height / SMALL)
  const out = Buffer.alloc(width * height * 3)
  const bytes = bytesOf(style.contrast)
  const { saturation, shadows, highlights } = style
  for (let y = 0, i = 0; y < height; y++) {
    const down = (y / height - 0.5) ** 2
    for (let x = 0; x < width; x++, i++) {
      // In the corners the squares add up to 0.5, so the brightness there falls by exactly the
      // vignette share.
      const bright = style.brightness * (1 - style.vignette * 2 * ((x / width - 0.5) ** 2 + down))
      const near = (Math.min(h - 1, y >> 2) * w + Math.min(w - 1, x >> 2)) * 4
      // Most of the work of sampling the halo is spared where its nearest cell is practically
      // black.
      const shines = halo[near]! + halo[near + 1]! + halo[near + 2]! > 0.002
      let r = color[i * 3]!
      let g = color[i * 3 + 1]!
      let b = color[i * 3 + 2]!
      if (shines) {
        r += sample(halo, w, h, x, y, 0)
        g += sample(halo, w, h, x, y, 1)
        b += sample(halo, w, h, x, y, 2)
      }
      r = film[Math.min(4096, (r * bright * 512) | 0)]!
      g = film[Math.min(4096, (g * bright * 512) | 0)]!
      b = film[Math.min(4096, (b * bright * 512) | 0)]!
      const grey = r * 0.25 + g * 0.65 + b * 0.1
      // The cube confines the shadow cast to dark tones: at a grey of 0.5 only an eighth of it is
      // left.
      const dark = (1 - grey) * (1 - grey) * (1 - grey)
      const noise = 1 + (grain(x + seed, y + seed * 3) - 0.5) * 0.13
      const faint = (grain(x + seed * 5, y + seed) - 0.5) * 0.003
      r =
        (grey + (r - grey) * saturation + shadows[0] * dark + highlights[0] * grey) * noise + faint
      g =
        (grey + (g - grey) * saturation + shadows[1] * dark + highlights[1] * grey) * noise + faint
      b =
        (grey + (b - grey) * saturation + shadows[2] * dark + highlights[2] * grey) * noise + faint
      out[i * 3] = bytes[r <= 0 ? 0 : r >= 1 ? 4096 : (r * 4096) | 0]!
      out[i * 3 + 1] = bytes[g <= 0 ? 0 : g >= 1 ? 4096 : (g * 4096) | 0]!
      out[i * 3 + 2] = bytes[b <= 0 ? 0 : b >= 1 ? 4096 : (b * 4096) | 0]!
    }
  }
  smoothEdges(out, exposure.edges, width, height)
  return out
}

/** Takes the steps out of the outlines. */
function smoothEdges(out: Buffer, edges: Uint8Array, width: number, height: number) {
  const row = width * 3
  for (let y = 1; y < height - 1; y++) {
    for (let x = 1; x < width - 1; x++) {
      if (!edges[y * width + x]) continue
      const at = (y * width + x) * 3
      for (let i = at; i < at + 3; i++) {
        const around = out[i - 3]! + out[i + 3]! + out[i - row]! + out[i + row]!
        // Works in place, so the left and upper neighbours may already be smoothed. A pixel of 210
        // between two of 210 and two of 0 becomes 150. The outermost pixels are left out because
        // they lack neighbours.
        out[i] = (out[i]! * 3 + around) / 7
      }
    }
  }
}
