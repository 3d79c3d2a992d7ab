import type { CabinetTypeId } from '@/lib/cabinet/model/cabinetTypes'
import type { LayoutCabinet } from '@/lib/cabinet/model/layout'
import type { PartTypeId } from '@/lib/cabinet/model/partTypes'

interface FilledCabinet extends Pick<LayoutCabinet, 'wall' | 'col' | 'row' | 'finish'> {
  type: CabinetTypeId
  /** What stands on each board, from the floor up. */
  boards: PartTypeId[][]
}

/** The display cabinets of mika's room. */
export const CABINETS: FilledCabinet[] = [
  {
    type: 'glasstower',
    wall: 'left',
    col: 3,
    row: 0,
    finish: 'white',
    boards: [
      ['turntable', 'lightbar'],
      ['stagestand', 'stagestand'],
      ['step3', 'lightbar'],
      ['cloche', 'nameplate'],
    ],
  },
  {
    type: 'glasstower',
    wall: 'left',
    col: 4,
    row: 0,
    finish: 'white',
    boards: [
      ['grassbase', 'lightbar'],
      ['stagestand', 'robostand'],
      ['arcstep', 'lightbar'],
      ['figcase'],
    ],
  },
  {
    type: 'doubledoor',
    wall: 'left',
    col: 5,
    row: 0,
    finish: 'oak',
    boards: [
      ['hangarrack', 'robostand', 'tubebar'],
      ['step4', 'stagestand'],
      ['roundtier', 'cloche', 'lightbar'],
      ['slantstand', 'cardstand'],
    ],
  },
  {
    type: 'sideboard',
    wall: 'back',
    col: 3,
    row: 0,
    finish: 'oak',
    boards: [
      ['carcase', 'carcase', 'rampstand', 'lightbar'],
      ['roadbase', 'grassbase', 'turntable', 'lightbar'],
    ],
  },
  {
    type: 'slidecase',
    wall: 'back',
    col: 3,
    row: 3,
    finish: 'white',
    boards: [
      ['step2', 'step2', 'lightbar'],
      ['block', 'hexbase', 'ringbase', 'petalstand'],
      ['chairstand', 'minitable', 'chairstand', 'lightbar'],
    ],
  },
  {
    type: 'wallbox',
    wall: 'front',
    col: 8,
    row: 3.5,
    finish: 'cream',
    boards: [['conestand', 'conestand']],
  },
  {
    type: 'wallbox',
    wall: 'front',
    col: 9.5,
    row: 3.5,
    finish: 'cream',
    boards: [['domecover', 'nameplate']],
  },
]

/** The rest of the furniture, each with its place. */
export const FURNITURE: [string, object][] = [
  ['rug_round', { x: -0.4, z: 2.1 }],
  ['workbench', { x: 1.5, z: 0.45 }],
  ['desklamp', { x: 2, z: 0.35 }],
  ['officechair', { x: 1.4, z: 1.25, rot: 180 }],
  ['loveseat', { x: -0.5, z: 0.75 }],
  ['coffeetable', { x: -0.5, z: 1.75 }],
  ['tablelamp', { x: -0.15, z: 1.75 }],
  ['plant', { x: -2, z: 0.6 }],
  ['floorlamp', { x: -1.7, z: 3.6 }],
  ['art_a', { wall: 'right', x: -0.6, y: 1.2 }],
  ['wallclock', { wall: 'back', x: 1.2, y: 1.7 }],
]

/** Mornings by the window: how the room looks. */
export const LOOK = {
  floorId: 'lightwood',
  curtainColor: 'linen',
  hour: 8,
  walls: {
    left: { material: 'latex', color: 'mist' },
    back: { material: 'latex', color: 'milktea' },
  },
}
