/*
 * Turns an order for a photo into pixels. A sculptor builds the subject in a mesh, the stage adds
 * its scenery to the same mesh, and the camera is placed by the bounds of the subject alone. A
 * survey of depths then sets the focus, before the light is computed and the picture developed.
 * The random numbers come from generators named after the scene, and one of them passes through
 * sculptor, camera and development, so the order of these steps affects the result.
 */
import { randomFrom, type Random } from '../random'

import { develop } from './lens'
import { expose } from './light'
import { Mesh } from './mesh'
import { PORTRAIT, type PhotoOrder } from './photo'
import type { Subject } from './scene'
import { dot, subtract, type Vector } from './space'
import { dress } from './stages'
import { bike } from './subjects/bike'
import { car } from './subjects/car'
import { chibi } from './subjects/chibi'
import { dragon } from './subjects/dragon'
import { girl } from './subjects/girl'
import { kaiju } from './subjects/kaiju'
import { knight } from './subjects/knight'
import { mecha } from './subjects/mecha'
import { packaging } from './subjects/packaging'
import { trooper } from './subjects/trooper'
import type { Sculptor } from './subjects/sculptor'
import { ship } from './subjects/ship'
import { Palette } from './surfaces'
import { survey, viewOf, type Sight, type View } from './view'

const SUBJECTS: Record<Subject, Sculptor> = {
  mecha,
  knight,
  girl,
  chibi,
  trooper,
  kaiju,
  dragon,
  car,
  bike,
  ship,
  box: packaging,
}

/** Builds the scene, photographs it and answers the pixels, three bytes each. */
export function takePhoto({ scene, shot }: PhotoOrder, size: [number, number]): Buffer {
  const [subject, paint, pose, stage] = scene
  const name = scene.join(' ')
  // Shared by the sculptor, the framing and the development: an additional draw in one of them
  // shifts what the later ones get.
  const random = randomFrom(`${name} ${shot}`)
  const palette = new Palette()
  const mesh = new Mesh()
  // Depends on subject and paint alone, so a figure keeps its design across poses, stages and
  // shots.
  const design = randomFrom(`design of ${subject} ${paint}`)
  const { lift, soles } = SUBJECTS[subject](mesh, palette, paint, pose, random, design)
  // Puts the soles, or the lowest point if the sculptor names none, at the height lift. With lift
  // 0.5 and a lowest point of -0.2 the mesh rises by 0.7.
  mesh.raise(lift - (soles ?? mesh.lowest()))
  // Must be measured before the stage joins the mesh, or the camera would frame the scenery as
  // well.
  const bounds = boundsOf(mesh)
  // The shot isn't part of this name, so the shots of one scene share their stage.
  const scenery = dress(stage, mesh, palette, randomFrom(`stage of ${name}`))
  const { eye, target, roll, middle } =
    shot === PORTRAIT
      ? portrait(subject, bounds, random)
      : frame(subject, bounds, shot, size, random)
  const view = viewOf(eye, target, roll, LENS, size)
  const sight = survey(mesh, view)
  // Focuses on the middle of the subject and not on the target, which may lie beside it.
  const focus = focusOf(sight, view, middle)
  // Close to a small thing one stops down, or nothing would be sharp.
  const aperture = scenery.aperture * Math.min(1, focus / 5.5)
  const lens = { focus, opening: aperture * view.focal }
  const { lighting, floor, specks, style } = scenery
  const exposure = expose(mesh, palette.surfaces, view, sight, lighting, floor, lens)
  return develop(exposure, view, lens, specks, style, random)
}

/** How far away the near side of the subject is, around its middle. */
function focusOf({ depth }: Sight, view: View, middle: Vector): number {
  const { width, height, focal, right, up, forward } = view
  const from = subtract(middle, view.eye)
  // Distance along the line of sight, to be comparable with the depths of the survey.
  const far = dot(from, forward)
  const x = width / 2 + (dot(from, right) / far) * focal
  // Subtracted because rows count downwards while the up vector points upwards.
  const y = height / 2 - (dot(from, up) / far) * focal
  const reach = Math.min(width, height) * 0.1
  const found: number[] = []
  for (let row = Math.max(0, y - reach); row < Math.min(height, y + reach); row += 5) {
    for (let column = Math.max(0, x - reach); column < Math.min(width, x + reach); column += 5) {
      const there = depth[Math.floor(row) * width + Math.floor(column)]!
      // Leaves out background and foreground that show up around the subject.
      if (Math.abs(there - far) < 0.7) found.push(there)
    }
  }
  found.sort((a, b) => a - b)
  // Takes a depth from the nearer third, so one stray near point doesn't decide: of ten values it
  // is the fourth. If none was found, the distance of the middle serves.
  return found[Math.floor(found.length * 0.3)] ?? far
}

/** Focal length in long edges of the picture. */
const LENS = 1.55

interface Bounds {
  low: Vector
  high: Vector
}

function boundsOf({ points }: Mesh): Bounds {
  const low: [number, number, number] = [Infinity, Infinity, Infinity]
  const high: [number, number, number] = [-Infinity, -Infinity, -Infinity]
  // The points are one flat list of x, y and z in turn, so i % 3 is the axis.
  points.forEach((value, i) => {
    low[i % 3] = Math.min(low[i % 3]!, value)
    high[i % 3] = Math.max(high[i % 3]!, value)
  })
  return { low, high }
}

/** From which side subjects look best, in degrees. */
const SIDES: Partial<Record<Subject, number>> = {
  car: 38,
  bike: 56,
  ship: 34,
  dragon: 22,
  kaiju: 20,
  box: 4,
}

/** How much of a subject's height its head takes, for portraits. */
const HEADS: Partial<Record<Subject, number>> = {
  chibi: 0.62,
  girl: 0.24,
  kaiju: 0.34,
  dragon: 0.3,
}

/** As close as an avatar wants it, with the head in the middle. */
function portrait(subject: Subject, { low, high }: Bounds, random: Random) {
  // The cap keeps something tall, such as raised wings, from pushing the assumed head too high.
  const tall = Math.min(high[1] - low[1], 1.95)
  const head = (HEADS[subject] ?? 0.27) * tall
  const angle = random.between(-0.35, 0.35)
  const isHead = subject !== 'car' && subject !== 'bike' && subject !== 'ship'
  const middle: Vector = isHead ? [0, tall - head * 0.48, 0.04] : [0, tall * 0.5, 0.3]
  // Solves for the distance at which the head takes 78 percent of the long edge: a head of 0.62
  // gives 0.62 * 1.55 / 0.78, about 1.23.
  const far = ((isHead ? head : tall * 1.6) * LENS) / 0.78
  const turn = isHead ? angle : 0.7
  const eye: Vector = [
    middle[0] + Math.sin(turn) * far,
    middle[1] + far * 0.03,
    middle[2] + Math.cos(turn) * far,
  ]
  return { eye, target: middle, middle, roll: 0 }
}

/** The first shot shows everything; the later ones come closer, go low, or walk around. */
function frame(
  subject: Subject,
  { low, high }: Bounds,
  shot: number,
  size: [number, number],
  random: Random,
) {
  // Kinds repeat after five shots: 0 shows the whole, 1 and 4 come close, 2 goes low and 3 walks
  // around.
  const kind = shot % 5
  const usual = SIDES[subject] ?? 0
  const side = random.pick([-1, 1])
  const spread = usual ? 10 : 30
  // A car in shot 0 is seen from 38 to 48 degrees on either side, and in shot 3 from 72 to 82.
  const turn = side * (usual + random.between(0, spread)) + (kind === 3 ? side * 34 : 0)
  const angle = (turn * Math.PI) / 180
  const isClose = kind === 1 || kind === 4
  const tall = high[1] - low[1]
  // Width of the bounding box as seen from this angle, with its depth counted a little less.
  const wide =
    Math.abs((high[0] - low[0]) * Math.cos(angle)) +
    Math.abs((high[2] - low[2]) * Math.sin(angle)) * 0.85
  const [width, height] = size
  const long = Math.max(width, height)
  // Fill the frame by whichever side of the subject reaches its edge first.
  const fill = isClose ? 1.5 : random.between(0.74, 0.84)
  // Needed size in long edges. In a picture of 1200 by 800 a subject of height 1 asks for 1.5, as
  // the short edge limits it.
  const fit = Math.max((tall * long) / height, (wide * long) / width)
  const far = Math.max(1.5, (fit * LENS) / fill + (high[2] - low[2]) * 0.3)
  const high2 = { 0: 0.12, 1: 0.06, 2: -0.16, 3: 0.2, 4: 0.1 }[kind]!
  const middle: Vector = [
    (low[0] + high[0]) / 2,
    low[1] + tall * (isClose ? (kind === 1 ? 0.74 : 0.56) : 0.5),
    (low[2] + high[2]) / 2,
  ]
  // The lower limit keeps the camera above the ground in low shots.
  const eye: Vector = [
    middle[0] + Math.sin(angle) * far,
    Math.max(0.1, middle[1] + far * (high2 + random.between(-0.03, 0.05))),
    middle[2] + Math.cos(angle) * far,
  ]
  // In a wide picture the subject stands off the middle.
  const aside = width > height * 1.3 && !isClose ? random.pick([-1, 1]) * far * 0.07 : 0
  // Moves the target at right angles to the line of sight while the eye stays, so the subject
  // slides sideways in the picture.
  const target: Vector = [
    middle[0] + Math.cos(angle) * aside,
    middle[1],
    middle[2] - Math.sin(angle) * aside,
  ]
  return { eye, target, middle, roll: random.between(-0.03, 0.03) }
}
