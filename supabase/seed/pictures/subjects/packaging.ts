/*
 * Sets a product box, its lid and a finished figure side by side on the ground. The figure is
 * built at full size in a mesh of its own, then scaled and stood on the ground before it joins the
 * scene. It uses the same palette as the box, so its surface numbers stay valid after the merge.
 */
import { Mesh } from '../mesh'
import type { Pose } from '../scene'
import { moved, standing, turned, within } from '../space'
import { PAINTS } from '../surfaces'

import { chibi } from './chibi'
import { mecha } from './mecha'
import type { Sculptor } from './sculptor'

/** A new product: its box with a window, the lid beside it, and what was in it. */
export const packaging: Sculptor = (mesh, palette, paint, name, random, design) => {
  const [main, second, accent] = PAINTS[paint]
  const card = palette.add(main, 0.45)
  const light = palette.add(second, 0.45)
  const mark = palette.add(accent, 0.45)
  const inside = palette.add('#efece4', 0.15)
  const shade = palette.add('#2b2d33', 0.3)
  const f = turned(standing([-0.42, 0.62, -0.22]), 0, 22)
  mesh.block(f, [0.86, 1.24, 0.4], card, { cut: 0.02 })
  mesh.block(moved(f, 0, 0.1, 0.2), [0.66, 0.74, 0.012], inside, { cut: 0.02 })
  mesh.block(moved(f, 0, 0.1, 0.203), [0.6, 0.68, 0.012], shade, { cut: 0.02 })
  for (const [y, w] of [
    [-0.36, 0.5],
    [-0.43, 0.34],
    [-0.5, 0.42],
  ] as const) {
    // Lines the strips up with the left edge of the window: a width of 0.5 gives an x of -0.08 and
    // so a left edge at -0.33.
    mesh.block(moved(f, (w - 0.66) / 2, y, 0.205), [w, 0.035, 0.012], y === -0.36 ? light : mark)
  }
  mesh.ball(moved(f, 0.27, -0.45, 0.2), [0.07, 0.07, 0.012], mark)
  mesh.block(moved(f, 0.433, 0, 0), [0.012, 1.0, 0.3], light, { cut: 0.02 })
  const small = new Mesh()
  const make = paint === 'rose' || paint === 'gold' || paint === 'crimson' ? chibi : mecha
  // Adds to the shared small mesh and returns it, so a second call would give back both figures.
  const part = (pose: Pose, size: number) => {
    const figure = new Mesh()
    make(figure, palette, paint, pose, random, design)
    // Covers everything the figure built, weapons included: a low of -0.05 at size 0.62 raises it
    // by 0.031 to touch the ground. The lift and soles that make returns are not used.
    const low = figure.lowest()
    small.put(
      figure,
      within(standing([0, -low * size, 0]), [size, 0, 0, 0, 0, size, 0, 0, 0, 0, size, 0]),
    )
    return small
  }
  const height = make === chibi ? 0.82 : 0.62
  mesh.put(part(name === 'stand' ? 'wave' : name, height), turned(standing([0.46, 0, 0.2]), 0, -14))
  // The lid leans where it was put down.
  mesh.block(turned(standing([0.98, 0.26, -0.42]), -14, -24, 0), [0.6, 0.52, 0.07], card, {
    cut: 0.06,
  })
  mesh.block(turned(standing([0.985, 0.26, -0.38]), -14, -24, 0), [0.4, 0.06, 0.02], light)
  return { lift: 0 }
}
