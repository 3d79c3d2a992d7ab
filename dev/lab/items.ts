/*
 * Builds cabinets, their parts and furniture out of simple coloured solids, sized by the model's
 * measurements. Each item is described in its own frame: a cabinet from its corner, a part or a
 * piece of furniture around its centre. `placed` then turns and shifts solids into the frame
 * around them, as it does for the parts of a cabinet. The results are plain data, from which
 * meshes are made elsewhere.
 */
import type { Box } from '@/lib/cabinet/model/boxes'
import { cabinetBounds } from '@/lib/cabinet/model/cabinetGeometry'
import { CABINET_TYPES } from '@/lib/cabinet/model/cabinetTypes'
import { FURNITURE_TYPES, type FurnitureTypeId } from '@/lib/cabinet/model/furnitureTypes'
import type { LayoutCabinet, LayoutPart } from '@/lib/cabinet/model/layout'
import { isLightPart } from '@/lib/cabinet/model/lights'
import { kelvinToHex } from '@/lib/cabinet/model/lightSources'
import { radians } from '@/lib/cabinet/model/numbers'
import { fromPartFrame, partBaseY, partDims, partTops } from '@/lib/cabinet/model/partGeometry'
import { PART_TYPES } from '@/lib/cabinet/model/partTypes'
import { shelfBounds } from '@/lib/cabinet/model/shelves'
import { FINISHES } from '@/lib/cabinet/model/surfaces'

import { solid, type Solid } from './solids'

const GLASS = '#dfeeee'
const ACRYLIC = '#cbd7df'
const OAK = '#c79f6c'
const WALNUT = '#7d5a40'
const STEEL = '#3c3d42'
const LINEN = '#d9d0c1'
const SAGE = '#8fa08a'
const SHADE = '#ffe9c4'

const box = (x0: number, x1: number, y0: number, y1: number, z0: number, z1: number): Box => ({
  x0,
  x1,
  y0,
  y1,
  z0,
  z1,
})

/** A cabinet with all that is in it, in its own frame. */
export function cabinetSolids(cabinet: LayoutCabinet): Solid[] {
  const { inner: i, art, shelfStyle } = CABINET_TYPES[cabinet.type]
  const { x1, y1, z1 } = cabinetBounds(cabinet)
  const { color } = FINISHES[cabinet.finish]
  const isWood = shelfStyle === 'wood'
  // Left, right, bottom, top and back fill the space between the outer bounds and the inner ones,
  // and the front stays open. Top and bottom fit between the sides, so no panels overlap. The
  // filter drops panels without thickness: if `i.x0` is 0, there is no left side.
  const walls = [
    box(0, i.x0, 0, y1, 0, z1),
    box(i.x1, x1, 0, y1, 0, z1),
    box(i.x0, i.x1, 0, i.y0, 0, z1),
    box(i.x0, i.x1, i.y1, y1, 0, z1),
    box(i.x0, i.x1, i.y0, i.y1, 0, i.z0),
  ].filter((wall) => wall.x1 > wall.x0 && wall.y1 > wall.y0 && wall.z1 > wall.z0)
  // The front pane takes up the last 0.006 of the depth, so it doesn't stick out of the cabinet,
  // and it is left out while the cabinet is open.
  return [
    ...walls.map((wall) => solid(wall, color)),
    ...cabinet.shelves.map((level) =>
      solid(shelfBounds(cabinet, level), isWood ? color : GLASS, isWood ? 'matte' : 'glass'),
    ),
    ...(art.glass && !cabinet.open
      ? [solid(box(i.x0, i.x1, i.y0, i.y1, z1 - 0.006, z1), GLASS, 'glass')]
      : []),
    ...cabinet.parts.flatMap((part) => partSolids(part, partBaseY(cabinet, part))),
  ]
}

/**
 * Builds a part around its own centre, standing at height 0, and only then moves it to `base` and
 * turns it. A light glows as a whole, a part with tops becomes its slabs, and any other becomes a
 * thin steel plate with a glass body on it.
 */
export function partSolids(part: LayoutPart, base: number): Solid[] {
  const { w, d, h } = partDims(part)
  const { round } = PART_TYPES[part.type]
  const form = round ? 'round' : 'box'
  // A top without `under` is solid down to the part's base: with y = 0.1 it fills 0 to 0.1, while
  // an `under` of 0.02 makes a slab from 0.08 to 0.1.
  const tops = partTops(part.type)
  const bodies = isLightPart(part.type)
    ? [solid(box(-w / 2, w / 2, 0, h, -d / 2, d / 2), glowOf(part), 'glow', form)]
    : tops.length > 0
      ? tops.map(({ x0, x1, z0, z1, y, under = y }) =>
          solid(box(x0, x1, y - under, y, z0, z1), ACRYLIC, 'matte', form),
        )
      : [
          solid(box(-w / 2, w / 2, 0, 0.008, -d / 2, d / 2), STEEL, 'matte', form),
          solid(box(-w / 2, w / 2, 0.008, h, -d / 2, d / 2), GLASS, 'glass', form),
        ]
  return placed(bodies, [part.x, base, part.z], part.rot)
}

/**
 * A colour temperature set on the part wins over the colour of its type, and `SHADE` is used if
 * neither exists.
 */
const glowOf = (part: LayoutPart) =>
  part.kelvin === undefined
    ? (PART_TYPES[part.type].light?.color ?? SHADE)
    : kelvinToHex(part.kelvin)

/** Rotates solids around the vertical axis, then moves them. */
export function placed(
  bodies: readonly Solid[],
  [x, y, z]: readonly [number, number, number],
  rot = 0,
): Solid[] {
  // Each body's centre is moved around the item's centre, and the body itself turns by the same
  // angle. `rot` is in degrees and counts against `turn`, so 90 takes about 1.571 off it. The
  // solids passed in aren't changed.
  return bodies.map((body) => {
    const [bx, by, bz] = body.at
    const at = fromPartFrame({ x, z, rot }, bx, bz)
    return { ...body, at: [at.x, y + by, at.z], turn: body.turn - radians(rot) }
  })
}

/** A piece of furniture that stands centred on the origin. Wall items have their back at z = 0. */
export function furnitureSolids(type: FurnitureTypeId): Solid[] {
  // Without a `top` of its own, an item's usable surface is at its full height.
  const { w, d, h, cat, kind, round, top = h } = FURNITURE_TYPES[type]
  const [x, z] = [w / 2, d / 2]
  const form = round ? 'round' : 'box'
  // Four square legs, 0.04 thick. With `x` = 0.5 and the default inset, they are centred at -0.45
  // and 0.45, so they stay under the edge.
  const legs = (height: number, color: string, inset = 0.05) =>
    [-1, 1].flatMap((sx) =>
      [-1, 1].map((sz) => {
        const [lx, lz] = [sx * (x - inset), sz * (z - inset)]
        return solid(box(lx - 0.02, lx + 0.02, 0, height, lz - 0.02, lz + 0.02), color)
      }),
    )
  // Has to come before the categories, whose shapes are centred in depth and would stand halfway
  // inside a wall.
  if (kind === 'wall') return wallItemSolids(type, w, d, h)
  switch (cat) {
    case 'rug':
      // The inner field rises 0.002 above the border, because two faces at the same height would
      // flicker.
      return [
        solid(box(-x, x, 0, h, -z, z), LINEN, 'soft', form),
        solid(box(-x * 0.86, x * 0.86, 0, h + 0.002, -z * 0.86, z * 0.86), SAGE, 'soft', form),
      ]
    case 'table':
      // The board's upper side is exactly at `top`, where other items stand. A table more than 0.1
      // higher than its top also gets a panel at the back: with `top` 0.74 and `h` 1.2, it reaches
      // from 0.84 to 1.2.
      return [
        solid(box(-x, x, top - 0.035, top, -z, z), OAK, 'matte', form),
        ...(round
          ? [
              solid(box(-0.03, 0.03, 0, top, -0.03, 0.03), STEEL, 'matte', 'round'),
              solid(box(-x * 0.6, x * 0.6, 0, 0.02, -z * 0.6, z * 0.6), STEEL, 'matte', 'round'),
            ]
          : legs(top - 0.035, WALNUT)),
        ...(h > top + 0.1
          ? [solid(box(-0.3, 0.3, top + 0.1, h, -z + 0.05, -z + 0.08), STEEL)]
          : []),
      ]
    case 'chair': {
      // A stool 0.4 high has its seat at 0.4. A chair 0.9 high has it at 0.46, with a backrest
      // from there up to 0.9. Round seats and those up to 0.7 high get no backrest.
      const seat = Math.min(h, 0.46)
      return [
        solid(box(-x, x, seat - 0.07, seat, -z, z), SAGE, 'soft', form),
        ...(round
          ? [solid(box(-0.03, 0.03, 0, seat, -0.03, 0.03), STEEL, 'matte', 'round')]
          : legs(seat - 0.07, WALNUT)),
        ...(h > 0.7 && !round ? [solid(box(-x, x, seat, h, -z, -z + 0.06), SAGE, 'soft')] : []),
      ]
    }
    case 'bed':
      if (round) return [solid(box(-x, x, 0, h, -z, z), SAGE, 'soft', 'ball')]
      // Only the type `bed` gets a frame, mattress, cover and two pillows. The cover is 0.01 wider
      // than the mattress on each side and 0.03 higher, so it shows around it. Other types here
      // get a base, a back and two armrests, whose outer sides are flush with the base: with `x` =
      // 1, the right one fills 0.88 to 1.
      return type === 'bed'
        ? [
            solid(box(-x, x, 0.08, 0.3, -z, z), WALNUT),
            solid(box(-x, x, 0, h, -z, -z + 0.06), WALNUT),
            solid(box(-x + 0.03, x - 0.03, 0.3, 0.5, -z + 0.06, z - 0.03), '#f3efe8', 'soft'),
            solid(box(-x + 0.02, x - 0.02, 0.32, 0.53, -z * 0.3, z - 0.02), SAGE, 'soft'),
            ...[-1, 1].map((side) =>
              solid(
                box(side * x * 0.5 - 0.28, side * x * 0.5 + 0.28, 0.5, 0.6, -z + 0.12, -z + 0.48),
                '#ffffff',
                'soft',
              ),
            ),
          ]
        : [
            solid(box(-x, x, 0.08, 0.42, -z, z), LINEN, 'soft'),
            solid(box(-x, x, 0.42, h, -z, -z + 0.2), LINEN, 'soft'),
            ...[-1, 1].map((side) =>
              solid(
                box(side * (x - 0.06) - 0.06, side * (x - 0.06) + 0.06, 0.1, 0.6, -z, z),
                LINEN,
                'soft',
              ),
            ),
          ]
    case 'lamp': {
      // The shade takes 40% of the height, but at most 0.3: a lamp 0.5 high gets 0.2, and one 1.6
      // high gets 0.3. The pole ends where the shade begins.
      const shade = Math.min(0.3, h * 0.4)
      return [
        solid(box(-0.012, 0.012, 0, h - shade, -0.012, 0.012), STEEL, 'matte', 'round'),
        solid(box(-x * 0.7, x * 0.7, 0, 0.02, -z * 0.7, z * 0.7), STEEL, 'matte', 'round'),
        solid(box(-x, x, h - shade, h, -z, z), SHADE, 'glow', 'cone'),
      ]
    }
    // What has no category above is told apart by type. A type without a shape of its own ends up
    // as an oak box on short legs, so new furniture is still drawn.
    default:
      if (type === 'plant') {
        // The stem starts inside the pot and ends inside the leaves, so no gaps show between the
        // three.
        return [
          solid(box(-0.17, 0.17, 0, 0.34, -0.17, 0.17), '#b7745a', 'matte', 'round'),
          solid(box(-0.02, 0.02, 0.3, 0.9, -0.02, 0.02), WALNUT, 'matte', 'round'),
          solid(box(-x, x, 0.6, h, -z, z), '#5f7f58', 'soft', 'ball'),
        ]
      }
      if (type === 'coatrack') {
        return [
          solid(box(-0.02, 0.02, 0, h, -0.02, 0.02), WALNUT, 'matte', 'round'),
          solid(box(-x, x, 0, 0.03, -z, z), WALNUT, 'matte', 'round'),
          solid(box(-x * 0.7, x * 0.7, h - 0.2, h - 0.17, -0.015, 0.015), WALNUT),
          solid(box(-0.015, 0.015, h - 0.2, h - 0.17, -z * 0.7, z * 0.7), WALNUT),
        ]
      }
      return type === 'floormirror'
        ? [
            solid(box(-x, x, 0, h, -0.03, 0), WALNUT),
            solid(box(-x + 0.03, x - 0.03, 0.03, h - 0.03, 0, 0.005), '#cfdde2'),
          ]
        : [
            solid(box(-x, x, 0.06, h, -z, z), OAK),
            solid(box(-x + 0.02, x - 0.02, 0.09, h - 0.03, z, z + 0.004), '#d8b588'),
            ...legs(0.06, WALNUT),
          ]
  }
}

function wallItemSolids(type: FurnitureTypeId, w: number, d: number, h: number): Solid[] {
  const x = w / 2
  switch (type) {
    case 'wallclock':
      // The hands meet at the middle of the face, h / 2, and lie in front of it. The longer one
      // points up and the shorter one right, so it is three o'clock.
      return [
        solid(box(-x, x, 0, h, 0, d * 0.6), '#ffffff', 'matte', 'ball'),
        solid(box(-0.008, 0.008, h / 2, h * 0.86, d * 0.6, d * 0.6 + 0.01), STEEL),
        solid(box(0, x * 0.55, h / 2 - 0.008, h / 2 + 0.008, d * 0.6, d * 0.6 + 0.01), STEEL),
      ]
    case 'wallshelf':
    case 'plantshelf':
      // Both types share the lowest board. `plantshelf` adds boards at 0.45 and 0.9, with a plant
      // on each of these two.
      return [
        solid(box(-x, x, 0, 0.03, 0, d), OAK),
        ...(type === 'wallshelf'
          ? []
          : [0.45, 0.9].flatMap((y) => [
              solid(box(-x, x, y, y + 0.03, 0, d), OAK),
              solid(box(-0.12, 0.12, y + 0.03, y + 0.3, 0.02, d - 0.02), '#5f7f58', 'soft', 'ball'),
            ])),
      ]
    case 'pegboard':
      return [solid(box(-x, x, 0, h, 0, d), '#e9dcc4')]
    default:
      // Each layer starts at the depth where the one behind it ends, so the two overlapping shapes
      // don't flicker. Wall types without a case of their own are drawn this way too.
      return [
        solid(box(-x, x, 0, h, 0, d), WALNUT),
        solid(box(-x + 0.025, x - 0.025, 0.025, h - 0.025, d, d + 0.002), '#f5f0e6'),
        solid(box(-x * 0.5, x * 0.5, h * 0.28, h * 0.62, d + 0.002, d + 0.004), '#d58d6a'),
        solid(box(-x * 0.2, x * 0.6, h * 0.5, h * 0.76, d + 0.004, d + 0.006), '#7f93a8'),
      ]
  }
}
