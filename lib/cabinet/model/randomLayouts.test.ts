/*
 * Applies long series of random edits to a room of each type and checks after each change that the
 * layout is still valid. Valid means that the placement rules accept all items where they stand,
 * and that writing, reading and writing again gives the same record without dropping anything. The
 * edits come from a fixture, and the layout is changed in place.
 */
import { canPlaceCabinet } from '@/lib/cabinet/model/cabinetPlacement'
import { createEmptyLayout, layoutBlocked } from '@/lib/cabinet/model/emptyLayout'
import { canPlaceFurniture } from '@/lib/cabinet/model/furniturePlacement'
import type { CabinetLayout } from '@/lib/cabinet/model/layout'
import { deserialize, type ReadStats } from '@/lib/cabinet/model/layoutReader'
import { serialize } from '@/lib/cabinet/model/layoutWriter'
import { canPlacePart, standeeExtra } from '@/lib/cabinet/model/partPlacement'
import { canPlacePatch } from '@/lib/cabinet/model/patches'
import { dimChoices, ROOM_TYPE_IDS } from '@/lib/cabinet/model/roomPresets'

import { editAtRandom, randomFrom } from '@/lib/cabinet/fixture/randomEdits'

const STEPS = 2000

/** The refusals for all items that the rules don't allow at their place. */
const misplaced = (layout: CabinetLayout) =>
  [
    ...layout.cabinets.flatMap((c) => [
      canPlaceCabinet(layout, c.type, c.col, c.row, c.finish, c.id, c.wall),
      ...c.parts.map((p) => {
        // Data that canPlacePart can't get from the plain position arguments is taken from the
        // stored part.
        const extra = standeeExtra(p)
        return canPlacePart(
          layout,
          c.id,
          p.type,
          p.surface,
          p.x,
          p.z,
          p.rot,
          p.on,
          null,
          extra,
          true,
        )
      }),
    ]),
    ...layout.furniture.map((item) => canPlaceFurniture(layout, item, item.id)),
    ...(layout.patches ?? []).map((patch) => canPlacePatch(layout, patch)),
  ].filter((verdict) => verdict !== true)

test.each(ROOM_TYPE_IDS)(
  'the layout of a room %s stays valid after any edits',
  (type) => {
    // The number passed in depends only on the type's position in the list, so it is the same in
    // each run.
    const random = randomFrom(ROOM_TYPE_IDS.indexOf(type) + 1)
    const { pick } = random
    // Sizes are picked from the offered choices, so they are already on the steps that a room
    // accepts.
    const [w, d, h] = (['w', 'd', 'h'] as const).map((key) => pick(dimChoices(type, key)))
    const layout = createEmptyLayout(layoutBlocked(true), true, { type, w, d, h })
    let before = ''
    for (let i = 0; i < STEPS; i++) {
      editAtRandom(layout, random)
      const now = JSON.stringify(layout)
      // An edit may leave the layout as it was, and checking the same state twice would only cost
      // time.
      if (now === before) continue
      before = now
      const written = serialize(layout)
      const troubles = misplaced(layout)
      const stats: ReadStats = {}
      const read = serialize(deserialize(written, stats, layoutBlocked(layout.curtain)))
      // Comparing texts is fast enough for every step. The records are only compared on failure.
      const same = JSON.stringify(read) === JSON.stringify(written)
      // A missing `dropped` count also fails here, so the reader has to report a zero.
      if (troubles.length > 0 || stats.dropped !== 0 || !same) {
        // One combined comparison shows the step, the refusals and the records together when it
        // fails.
        expect({ step: i, troubles, stats, read }).toEqual({
          step: i,
          troubles: [],
          stats: { dropped: 0, legacySkipped: 0 },
          read: written,
        })
      }
    }
    // Without this, a run whose edits were nearly all refused would pass while testing almost
    // nothing.
    expect(layout.cabinets.length + layout.furniture.length).toBeGreaterThan(2)
  },
  60_000,
)
