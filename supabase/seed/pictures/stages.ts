/*
 * Sets up the surroundings of a picture for each stage. A table maps the stage's name to one
 * builder, which hands the mesh and palette to the scenery functions and returns the light, floor,
 * colour treatment, floating specks and aperture to go with them. Most builders draw a side of -1
 * or 1 and use it for all their lights, so the same stage can be lit from the left or the right.
 * Helpers turn hex colours into linear light and fill in the shared colour treatment.
 */
import type { Random } from '../random'

import type { Development, Speck } from './lens'
import type { Lighting } from './light'
import type { Mesh } from './mesh'
import { lamps, motes, rain } from './air'
import * as indoors from './indoors'
import * as outdoors from './outdoors'
import type { Stage } from './scene'
import { scale, unit, type Vector } from './space'
import { linear, type Palette } from './surfaces'
import type { Floor } from './textures'

/** Everything about a picture but its subject. */
export interface Scenery {
  lighting: Lighting
  floor: Floor
  style: Development
  specks: Speck[]
  aperture: number
}

/**
 * The strength multiplies the linear colour, not the hex value, so 2 gives twice the light of 1.
 */
const light = (hex: string, strength: number): Vector => scale(linear(hex), strength)

/**
 * Shared defaults that a stage overrides by name. The merge is shallow: giving highlights replaces
 * all three of its numbers.
 */
const style = (more: Partial<Development> = {}): Development => ({
  brightness: 0.92,
  contrast: 1.14,
  saturation: 0.92,
  shadows: [0, 0, 0.004],
  highlights: [0.004, 0.002, -0.004],
  vignette: 0.55,
  ...more,
})

/**
 * Solid things go into the mesh as a side effect; what is returned describes everything else. The
 * random source is shared, so adding a draw in a builder shifts the ones after it.
 */
type Builder = (mesh: Mesh, palette: Palette, random: Random) => Scenery

/**
 * Needs no scenery of its own, so mesh and palette go unused.
 */
const studio: Builder = (_mesh, _palette, random) => {
  // One tone colours both the floor and the horizon, so the ground runs into the backdrop without
  // a visible seam in colour. The zenith is the same tone at a quarter of its strength.
  const tone = linear(
    random.pick([
      '#5d7388',
      '#8a7468',
      '#565b66',
      '#a8a49c',
      '#6f7d6c',
      '#7d6a7c',
      '#3a3d45',
      '#b39a86',
    ]),
  )
  // The key light comes from this side and the rim light from the other, which outlines the edge
  // that the key leaves dark.
  const side = random.pick([-1, 1])
  return {
    lighting: {
      key: [side * 0.8, 1.1, 0.9],
      keyColor: light('#fff4e6', 2),
      rim: unit([-side * 0.9, 0.5, -0.8]),
      rimColor: light(random.pick(['#a9cdf5', '#ffd2a8', '#d9c2f2']), 1.5),
      sky: [0.4, 0.43, 0.48],
      ground: [0.15, 0.14, 0.13],
      horizon: tone,
      zenith: scale(tone, 0.25),
      haze: 0,
      softness: 0.07,
    },
    floor: {
      kind: 'plain',
      color: tone,
      second: tone,
      mirror: random.pick([0, 0.25, 0.6]),
      bend: 2.6,
    },
    style: style(),
    specks: [],
    aperture: 0.07,
  }
}

const desk: Builder = (mesh, palette, random) => {
  // The workbench gets this side and the key light the opposite sign, so the two stay across from
  // each other whichever is drawn.
  const side = random.pick([-1, 1])
  indoors.wall(mesh, palette, random.pick(['#c9bba6', '#8fa0a0', '#b9a9a4', '#7d8795']), -3.4)
  indoors.workbench(mesh, palette, random, side)
  // Warm throughout: amber key and rim, brown horizon, and highlights pushed towards red and away
  // from blue. The specks are warm lamps too, in two shades.
  return {
    lighting: {
      key: [-side * 0.9, 1.3, 0.5],
      keyColor: light('#ffdcae', 2.3),
      rim: unit([side * 0.8, 0.4, -0.9]),
      rimColor: light('#ffc98a', 0.9),
      sky: [0.3, 0.32, 0.36],
      ground: [0.17, 0.12, 0.08],
      horizon: light('#6d5a48', 0.8),
      zenith: light('#332a25', 0.8),
      haze: 0,
      softness: 0.05,
    },
    floor: { kind: 'wood', color: linear('#9a6f48'), second: linear('#5f3e26'), mirror: 0.1 },
    style: style({ highlights: [0.012, 0.004, -0.01] }),
    specks: lamps(random, ['#ffd9a0', '#ffb877'], 9, -3.2, 2.4),
    aperture: 0.115,
  }
}

/**
 * The key is not tied to a side. It hangs high and wanders at most 0.4 to the left or right, while
 * the rim light stays put.
 */
const shelf: Builder = (mesh, palette, random) => {
  indoors.cabinet(mesh, palette, random)
  return {
    lighting: {
      key: [random.between(-0.4, 0.4), 1.5, 0.9],
      keyColor: light('#fff6ea', 1.9),
      rim: unit([0.5, 0.9, -0.7]),
      rimColor: light('#e4efff', 1.1),
      sky: [0.44, 0.45, 0.47],
      ground: [0.2, 0.19, 0.18],
      horizon: light('#57524d', 1),
      zenith: light('#2e2c2b', 1),
      haze: 0,
      softness: 0.06,
    },
    floor: { kind: 'plain', color: linear('#a39c92'), second: linear('#a39c92'), mirror: 0.3 },
    style: style({ vignette: 0.4 }),
    specks: [],
    aperture: 0.11,
  }
}

const windowsill: Builder = (mesh, palette, random) => {
  // Passed to the window and used for both lights, so that the light falls in from where the
  // window is. Key and rim share this side, unlike on the other stages that draw one, where they
  // face each other.
  const side = random.pick([-1, 1])
  indoors.window(mesh, palette, random, side)
  // The bright key of 2.9 is met with a gentler treatment: contrast falls from 1.14 to 1.05, the
  // vignette from 0.55 to 0.3, and the shadows are raised a little in all three channels.
  return {
    lighting: {
      key: [side * 1.1, 0.75, -0.1],
      keyColor: light('#fff0cf', 2.9),
      rim: unit([side * 0.6, 0.6, -1]),
      rimColor: light('#ffeccb', 1.7),
      sky: [0.44, 0.45, 0.46],
      ground: [0.26, 0.21, 0.16],
      horizon: light('#cfd9d6', 1),
      zenith: light('#e9f2f6', 1.2),
      haze: 0.01,
      softness: 0.045,
    },
    floor: { kind: 'wood', color: linear('#d5b68e'), second: linear('#a37f57'), mirror: 0.16 },
    style: style({ shadows: [0.012, 0.008, 0.012], contrast: 1.05, vignette: 0.3 }),
    specks: motes(random, 26, '#fff2d0', 0.006),
    aperture: 0.115,
  }
}

const ruin: Builder = (mesh, palette, random) => {
  outdoors.brokenWalls(mesh, palette, random)
  // Drawn after the walls are built, so they do not depend on it. The rim light and the visible
  // sun both take the opposite sign from the key, so the glow on the subject's edge agrees with
  // the sun behind it.
  const side = random.pick([-1, 1])
  // Dusty by its numbers: a haze of 0.055, saturation down to 0.82, and warm motes mixed with four
  // orange lamps.
  return {
    lighting: {
      key: [side * 1.1, 0.9, 0.35],
      keyColor: light('#ffd7a3', 2.4),
      rim: unit([-side * 0.6, 0.5, -1]),
      rimColor: light('#ffc27d', 1.6),
      sky: [0.3, 0.32, 0.36],
      ground: [0.15, 0.13, 0.11],
      horizon: light('#b49a7c', 0.9),
      zenith: light('#5d6670', 0.8),
      sun: unit([-side * 0.4, 0.22, -1]),
      sunColor: light('#ffd09a', 0.9),
      haze: 0.055,
      softness: 0.03,
    },
    floor: { kind: 'concrete', color: linear('#8d8377'), second: linear('#5c544b'), mirror: 0 },
    style: style({
      saturation: 0.82,
      shadows: [0, 0.004, 0.01],
      highlights: [0.016, 0.006, -0.012],
    }),
    specks: [...motes(random, 46, '#ffdcae', 0.009), ...lamps(random, ['#ff9a4a'], 4, -5, 1)],
    aperture: 0.1,
  }
}

const city: Builder = (mesh, palette, random) => {
  outdoors.streets(mesh, palette, random)
  // The pair is chosen as a whole so that its colours suit each other. The cold one tints the sky
  // light, the warm one the rim and the light from the ground, and both return among the lamps,
  // which ties the glow on the subject to the background.
  const [cold, warm] = random.pick([
    ['#49c6ff', '#ff4f9a'],
    ['#7a7dff', '#ff9a3d'],
    ['#35e0c2', '#ff5a5a'],
  ])
  const side = random.pick([-1, 1])
  // The mirror value of 0.85 is the highest of the stages and makes the asphalt look wet. Rain is
  // asked for in four cases out of ten with 70 drops, otherwise with 0; the chance is drawn after
  // the lamps, which have used the random source by then.
  return {
    lighting: {
      key: [side * 0.9, 1.0, 0.8],
      keyColor: light('#dfe6ff', 2.3),
      rim: unit([-side * 1, 0.35, -0.6]),
      rimColor: light(warm!, 2.6),
      sky: light(cold!, 0.3),
      ground: light(warm!, 0.1),
      horizon: light('#31405f', 0.55),
      zenith: light('#0b1020', 0.6),
      haze: 0.02,
      softness: 0.05,
    },
    floor: { kind: 'asphalt', color: linear('#3c4048'), second: linear('#23262c'), mirror: 0.85 },
    style: style({ brightness: 1.12, saturation: 1, shadows: [0, 0.003, 0.014], vignette: 0.7 }),
    specks: [
      ...lamps(random, [cold!, warm!, '#ffd9a0', '#ffffff', '#ffb04a'], 56, -9, 5),
      ...rain(random, random() < 0.4 ? 70 : 0),
    ],
    aperture: 0.12,
  }
}

const forest: Builder = (mesh, palette, random) => {
  // The same trees serve the snow stage; the last argument tells the two apart, false here and
  // true there.
  outdoors.trees(mesh, palette, random, false)
  const side = random.pick([-1, 1])
  // Green is the strongest channel in both the sky and the ground light, so shaded parts take on
  // the colour of leaves. The sun stands on the rim light's side, as in the ruin, and fairly high
  // at 0.4.
  return {
    lighting: {
      key: [side * 0.7, 1.2, 0.5],
      keyColor: light('#fff3c9', 2.1),
      rim: unit([-side * 0.5, 0.6, -1]),
      rimColor: light('#f4ffb0', 2.1),
      sky: [0.28, 0.38, 0.28],
      ground: [0.1, 0.13, 0.06],
      horizon: light('#93aa72', 0.9),
      zenith: light('#4c6a44', 0.8),
      sun: unit([-side * 0.45, 0.4, -1]),
      sunColor: light('#fff0b0', 1.2),
      haze: 0.045,
      softness: 0.07,
    },
    floor: { kind: 'grass', color: linear('#6d8a3a'), second: linear('#3f5a28'), mirror: 0 },
    style: style({ highlights: [0.012, 0.01, -0.012], shadows: [0, 0.006, 0.006] }),
    specks: [
      ...lamps(random, ['#f4ffb8', '#d8f08a', '#fff6cf'], 40, -6, 3.5),
      ...motes(random, 30, '#fbffd0', 0.007),
    ],
    aperture: 0.12,
  }
}

const snow: Builder = (mesh, palette, random) => {
  outdoors.trees(mesh, palette, random, true)
  const side = random.pick([-1, 1])
  // Light from below is nearly as strong as light from above, as a snow cover throws it back, and
  // both lean towards blue. To leave room for that, the key is only 1.65 and the brightness drops
  // from 0.92 to 0.86.
  return {
    lighting: {
      key: [side * 0.9, 0.8, 0.6],
      keyColor: light('#fff0dd', 1.65),
      rim: unit([-side * 0.7, 0.4, -0.9]),
      rimColor: light('#ffd9b0', 1.2),
      sky: [0.38, 0.45, 0.58],
      ground: [0.34, 0.38, 0.46],
      horizon: light('#b9c8db', 0.85),
      zenith: light('#7f9ac0', 0.75),
      haze: 0.06,
      softness: 0.07,
    },
    floor: { kind: 'snow', color: linear('#e8eef6'), second: linear('#b9c9de'), mirror: 0 },
    style: style({ brightness: 0.86, saturation: 0.95, shadows: [0, 0.004, 0.02] }),
    specks: motes(random, 130, '#f4f8ff', 0.013),
    aperture: 0.11,
  }
}

const desert: Builder = (mesh, palette, random) => {
  outdoors.dunes(mesh, palette, random)
  const side = random.pick([-1, 1])
  // Read as a direction, the key climbs 0.62 over a sideways length of about 1.32, some 25
  // degrees, so shadows run to about twice a thing's height. The softness of 0.022 is the smallest
  // of the stages and keeps their edges crisp.
  return {
    lighting: {
      key: [side * 1.2, 0.62, 0.55],
      keyColor: light('#ffd9a6', 2.5),
      rim: unit([-side * 0.7, 0.3, -1]),
      rimColor: light('#ffb070', 1.3),
      sky: [0.33, 0.4, 0.5],
      ground: [0.27, 0.18, 0.1],
      horizon: light('#f0c592', 0.85),
      zenith: light('#5f93c2', 0.8),
      haze: 0.03,
      softness: 0.022,
    },
    floor: { kind: 'sand', color: linear('#d8a66c'), second: linear('#b88250'), mirror: 0 },
    style: style({ highlights: [0.014, 0.004, -0.012] }),
    specks: motes(random, 34, '#ffe0b0', 0.007),
    aperture: 0.09,
  }
}

const shore: Builder = (mesh, palette, random) => {
  outdoors.sea(mesh, palette)
  const side = random.pick([-1, 1])
  // Drawn once, dusk in six cases out of ten, and then asked for in each colour that depends on
  // the hour: key, rim, sky, horizon, zenith, sun, highlights and specks. A separate draw for any
  // of them could mix evening with noon. The floor and the light from the ground stay the same
  // either way.
  const isDusk = random() < 0.6
  // The sun sits low, rising 0.1 for about 1.04 sideways, or between 5 and 6 degrees. A floor
  // mirror of 0.75 gives the sand a wet shine that can pick it up.
  return {
    lighting: {
      key: [side * 1, 0.85, 0.7],
      keyColor: light(isDusk ? '#ffcfa0' : '#fff3e0', 1.7),
      rim: unit([-side * 0.35, 0.25, -1]),
      rimColor: light(isDusk ? '#ff9d5c' : '#fff0d0', 2.2),
      sky: isDusk ? [0.34, 0.34, 0.46] : [0.42, 0.5, 0.58],
      ground: [0.2, 0.17, 0.15],
      horizon: light(isDusk ? '#f2a878' : '#c4dbe6', 0.9),
      zenith: light(isDusk ? '#4d5f94' : '#5b9bcb', 0.8),
      sun: unit([-side * 0.3, 0.1, -1]),
      sunColor: light(isDusk ? '#ffb060' : '#ffffff', 1.3),
      haze: 0.012,
      softness: 0.04,
    },
    floor: { kind: 'sand', color: linear('#b99b78'), second: linear('#7d6a55'), mirror: 0.75 },
    style: style({ highlights: isDusk ? [0.016, 0.003, -0.01] : [0, 0.002, 0.004] }),
    specks: lamps(random, [isDusk ? '#ffd0a0' : '#ffffff'], 44, -7, 0.25),
    aperture: 0.1,
  }
}

/**
 * Typed over all stages, so a new one does not compile without its builder. The window stage is
 * the one whose builder has a different name.
 */
const STAGES: Record<Stage, Builder> = {
  studio,
  desk,
  shelf,
  ruin,
  city,
  forest,
  snow,
  desert,
  shore,
  window: windowsill,
}

/**
 * Works on the caller's own mesh and palette, so call it once for a picture; a second call would
 * run the scenery functions on them again.
 */
export const dress = (stage: Stage, mesh: Mesh, palette: Palette, random: Random): Scenery =>
  STAGES[stage](mesh, palette, random)
