/*
 * Guards the speed of placePart in a layout that already holds two hundred parts. Ten cabinets
 * each get a stack of twenty baseplates, then one more plate is placed, timed and removed again
 * and again.
 */
import { placeCabinet } from '@/lib/cabinet/model/cabinetPlacement'
import { createEmptyLayout } from '@/lib/cabinet/model/emptyLayout'
import { removePart } from '@/lib/cabinet/model/partEdits'
import { placePart } from '@/lib/cabinet/model/partPlacement'

test('placing a part among two hundred others takes less than a millisecond', () => {
  const layout = createEmptyLayout([], true, { type: 'hall' })
  for (let col = 0; col < 10; col++) placeCabinet(layout, 'cube', col, 0, 'white', false, 'right')
  expect(layout.cabinets).toHaveLength(10)
  const stack = (cabinet: string, on: string | null) =>
    placePart(layout, cabinet, 'baseplate', 0, 0.2, 0.2, 0, on)
  for (const { id } of layout.cabinets) {
    // Each plate stands on the one before it, so `on` carries the last id up the stack.
    let on: string | null = null
    for (let i = 0; i < 20; i++) {
      const placed = stack(id, on)
      if (!placed.ok) throw new Error(placed.reason)
      on = placed.part.id
    }
  }
  expect(layout.cabinets.flatMap(({ parts }) => parts)).toHaveLength(200)

  const times = Array.from({ length: 200 }, () => {
    const start = performance.now()
    const placed = stack('c1', 'p14')
    // The clock stops before the check and the removal. Removing the plate gives the next run the
    // same 200 parts.
    const time = performance.now() - start
    if (!placed.ok) throw new Error(placed.reason)
    removePart(layout, 'c1', placed.part.id)
    return time
  })
  // The 25th percentile, because a busy machine slows down some of the runs.
  const usual = times.sort((a, b) => a - b)[50]
  expect(usual).toBeLessThan(1)
})
