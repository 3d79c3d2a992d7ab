import type { Triple } from '@/lib/cabinet/model/boxes'
import type { CabinetLayout, LayoutPart } from '@/lib/cabinet/model/layout'
import { aimDirCab, headCount, isAimablePart, isLightPart } from '@/lib/cabinet/model/lights'
import { clamp, isNum } from '@/lib/cabinet/model/numbers'

/** Heads that point no further apart than this can share one light source. */
export const SPOT_MERGE_DEG = 20

/** A light source for the renderer. */
export interface PartLightSource {
  cabId: string
  partId: string
  kind: 'point' | 'spot'
  /** Indexes of the part's heads whose light it shows. */
  heads: number[]
  /** The direction in the cabinet's frame; null for a point light. */
  dir: Triple | null
  /** Largest angle between a merged head and the direction, in radians. */
  spread: number
  /** Its share of the part's light, from 0 to 1. */
  share: number
}

type Beam = Pick<PartLightSource, 'heads' | 'dir' | 'spread' | 'share'>

/** The angle between two unit directions. */
const angleBetween = (a: Triple, b: Triple) =>
  Math.acos(clamp(a[0] * b[0] + a[1] * b[1] + a[2] * b[2], -1, 1))

function mergedBeam(directions: readonly Triple[]): Beam {
  const sum = directions.reduce<Triple>(
    (s, d) => [s[0] + d[0], s[1] + d[1], s[2] + d[2]],
    [0, 0, 0],
  )
  const length = Math.hypot(...sum) || 1
  const dir: Triple = [sum[0] / length, sum[1] / length, sum[2] / length]
  return {
    heads: directions.map((_, head) => head),
    dir,
    spread: Math.max(...directions.map((direction) => angleBetween(direction, dir))),
    share: 1,
  }
}

/** One beam per light source of a spot. A single one stands for all heads if they point alike. */
function beamsOf(part: LayoutPart, sources: number): Beam[] {
  const heads = headCount(part.type)
  const directions = Array.from({ length: heads }, (_, head) => aimDirCab(part, head))
  const widest = Math.max(...directions.flatMap((a) => directions.map((b) => angleBetween(a, b))))
  const narrow = (widest * 180) / Math.PI <= SPOT_MERGE_DEG
  if (sources < heads && sources === 1 && narrow) return [mergedBeam(directions)]
  const share = sources === 1 ? 1 : 1 / heads
  return directions.slice(0, sources).map((dir, head) => ({ heads: [head], dir, spread: 0, share }))
}

const budgetOf = (value: unknown) => (isNum(value) ? Math.max(0, Math.trunc(value)) : 0)

/** Distributes a limited number of light sources among a layout's light parts, in order. */
export function allocatePartLights(
  layout: CabinetLayout,
  budget: { point?: number; spot?: number },
): PartLightSource[] {
  const left = { point: budgetOf(budget.point), spot: budgetOf(budget.spot) }
  const granted = layout.cabinets.flatMap((cabinet) =>
    cabinet.parts.flatMap((part) => {
      const kind: PartLightSource['kind'] = isAimablePart(part.type) ? 'spot' : 'point'
      if (!isLightPart(part.type) || left[kind] === 0) return []
      left[kind]--
      return [{ cabId: cabinet.id, part, kind, sources: 1 }]
    }),
  )
  // Every part gets one light source before spots with several heads get more.
  for (const grant of granted) {
    const more = Math.min(Math.max(0, headCount(grant.part.type) - 1), left.spot)
    grant.sources += more
    left.spot -= more
  }
  return granted.flatMap(({ cabId, part, kind, sources }) => {
    const beams: Beam[] =
      kind === 'point' ? [{ heads: [0], dir: null, spread: 0, share: 1 }] : beamsOf(part, sources)
    return beams.map((beam) => ({ cabId, partId: part.id, kind, ...beam }))
  })
}

/** Converts a colour temperature to an RGB colour (0xRRGGBB). */
export function kelvinToHex(kelvin: number): number {
  const t = clamp(kelvin, 1000, 40000) / 100
  const red = t <= 66 ? 255 : 329.698727446 * (t - 60) ** -0.1332047592
  const green =
    t <= 66
      ? 99.4708025861 * Math.log(t) - 161.1195681661
      : 288.1221695283 * (t - 60) ** -0.0755148492
  const blue = t >= 66 ? 255 : t <= 19 ? 0 : 138.5177312231 * Math.log(t - 10) - 305.0447927307
  const [r = 0, g = 0, b = 0] = [red, green, blue].map((c) => Math.round(clamp(c, 0, 255)))
  return r * 65536 + g * 256 + b
}
