/*
 * Builds a furnished room in memory with the app's own placement functions and saves it as mika
 * through a database function. One `layout` object is changed in place by each step, so the second
 * save contains the cabinets of the first as well. A thing that can't be placed stops the seeding
 * with an error.
 */
import { stringifyB1 } from '@/lib/cabinet/format/b1'
import { encodeB1 } from '@/lib/cabinet/format/packing'
import { placeCabinet } from '@/lib/cabinet/model/cabinetPlacement'
import { createEmptyLayout, layoutBlocked } from '@/lib/cabinet/model/emptyLayout'
import { placeFurniture } from '@/lib/cabinet/model/furniturePlacement'
import { configureStableIds } from '@/lib/cabinet/model/itemIds'
import { cabinetInner, type CabinetLayout, type Outcome } from '@/lib/cabinet/model/layout'
import { serialize } from '@/lib/cabinet/model/layoutWriter'
import { placePart, resolvePartPlacement } from '@/lib/cabinet/model/partPlacement'

import type { Queries } from '../../dev/backend/database'

import { actAs } from './members'
import { idOf } from './rows'
import { CABINETS, FURNITURE, LOOK } from './texts/room'

/** Saves mika's room in two revisions: first with its cabinets, then with the furniture too. */
export async function seedCabinet(tx: Queries): Promise<void> {
  let items = 0
  // Ids come from a running counter, so they depend on the order of placement: a cabinet inserted
  // early in the list shifts the ids of what follows.
  configureStableIds((kind) => kind + idOf('room item', items++).replaceAll('-', '').slice(1))
  const layout = createEmptyLayout(layoutBlocked(true), true)
  CABINETS.forEach((cabinet) => addCabinet(layout, cabinet))
  await save(tx, layout, 0)
  for (const [type, place] of FURNITURE) done(placeFurniture(layout, type, place), type)
  await save(tx, layout, 1)
  // The id source is set for the whole module, not for this layout, so it has to be put back after
  // the last placement.
  configureStableIds(null)
}

async function save(tx: Queries, layout: CabinetLayout, revision: number) {
  const payload = encodeB1({ layout: serialize(layout), environment: LOOK })
  const write = idOf('cabinet write', revision)
  await actAs(tx, 'mika', 'save_cabinet_layout($1, $2, $3, $4)', [
    String(revision),
    write,
    stringifyB1(payload),
    'save',
  ])
}

function addCabinet(
  layout: CabinetLayout,
  { type, wall, col, row, finish, boards }: (typeof CABINETS)[number],
) {
  const { cabinet } = done(placeCabinet(layout, type, col, row, finish, true, wall), type)
  const { x0, x1, z0, z1 } = cabinetInner(cabinet)
  boards.forEach((parts, board) => {
    // Board 0 is the cabinet's floor at height 0, and board 1 is the first entry of `shelves`.
    // `boards` may therefore have one entry more than there are shelves.
    const surface = [0, ...cabinet.shelves][board]!
    parts.forEach((part, i) => {
      // Each part gets the middle of an equal slot: three parts on an inner width from 0 to 90 aim
      // at 15, 45 and 75. The resolved spot, not this target, is what gets placed.
      const x = x0 + ((x1 - x0) * (i + 0.5)) / parts.length
      const spot = resolvePartPlacement(layout, cabinet.id, part, surface, x, (z0 + z1) / 2)!
      done(placePart(layout, cabinet.id, part, surface, spot.x, spot.z), `${part} in ${type}`)
    })
  })
}

/** Throws if a thing doesn't fit into the room, because then the data in `texts/room` is wrong. */
function done<T extends object>(outcome: Outcome<T>, thing: string): T {
  if (!outcome.ok) throw new Error(`${thing}: ${outcome.reason}`)
  return outcome
}
