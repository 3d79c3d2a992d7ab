/*
 * Pins down the default shelves and the permitted shelf levels of each cabinet type. Both result
 * from dimensions and margins, so a small change to a type's measures can shift them; the table
 * makes such a shift visible. A second test checks that only exact type ids are accepted as keys.
 */
import { CABINET_TYPES } from '@/lib/cabinet/model/cabinetTypes'
import { own } from '@/lib/cabinet/model/ownKeys'
import { levelRange } from '@/lib/cabinet/model/shelves'

/** Type, default shelves, lowest and highest shelf level. */
const SHELVES = [
  ['cube', '', '2–6'],
  ['tall', '', '2–14'],
  ['wide', '', '2–6'],
  ['big', '', '2–14'],
  ['grid4', '8', '2–14'],
  ['glasstower', '8, 16, 24', '2–30'],
  ['slimtower', '9, 16, 24', '2–30'],
  ['lowglass', '8, 16', '2–22'],
  ['doorcase', '8, 16, 24, 32', '2–38'],
  ['combo', '18, 25', '12–30'],
  ['sideboard', '9', '4–14'],
  ['slidecase', '8, 16', '2–22'],
  ['wallbox', '', '1–7'],
  ['openrack', '8, 16', '2–22'],
  ['floatshelf', '', '2–7'],
  ['bridge', '', '2–6'],
  ['grid9', '8, 16', '2–22'],
  ['twinbox', '', '2–6'],
  ['doubledoor', '9, 17, 24', '3–30'],
  ['drawerlow', '11', '7–14'],
  ['acrylstack', '8', '2–15'],
  ['lightbox', '8, 16', '2–22'],
  ['cardcase', '4, 8, 12, 16, 20', '2–22'],
  ['ledgewall', '', '2–7'],
  ['pegboard', '8', '2–15'],
  ['fabrikor', '8, 16, 24', '2–30'],
  ['minifig', '2, 3, 5, 6, 7, 9, 10', '1–11'],
  ['carmirror', '2, 3, 5, 6', '1–7'],
  ['lockcase', '3, 6, 10, 13', '1–15'],
  ['framecase', '', '2–6'],
  ['steelboard', '4, 8, 12', '1–15'],
  ['glassbox', '', '2–6'],
  ['wallglass2', '6', '2–10'],
  ['tensionrack', '7, 14, 21, 27, 34, 41', '2–46'],
  ['helmetcase', '', '2–7'],
  ['shipcase', '', '2–4'],
  ['tvcase', '', '4–6'],
  ['gridwall', '8', '1–15'],
  ['archshelf', '4, 7', '2–9'],
  ['boxgrid64', '', '2–10'],
  ['slantcase', '5, 10, 15', '2–18'],
  ['wireshelf', '', '1–7'],
  ['railcase', '3, 5, 7, 9', '2–10'],
  ['carbox12', '2, 4, 6, 8, 10', '1–11'],
  ['railshelf', '4, 8, 12', '2–15'],
  ['hangglass', '4, 8, 12', '2–14'],
  ['corkframe', '', '2–10'],
  ['glasstable', '9', '8–10'],
] as const

test('every type has its default shelves and its range of shelf levels', () => {
  const shelves = Object.entries(CABINET_TYPES).map(([type, { defaultShelves }]) => {
    // Object.entries() types its keys as plain strings; own() narrows them to a type id, which
    // levelRange() needs.
    if (!own(CABINET_TYPES, type)) throw new Error(type)
    const { min, max } = levelRange({ type })
    // Margins show up in the range: big and drawerlow are both two cells high, but the floor
    // margin of 0.3 lifts drawerlow's lowest level from 2 to 7.
    return [type, defaultShelves.join(', '), `${min}–${max}`]
  })
  // The order of the rows counts, so a new type needs its row at the same position as in
  // CABINET_TYPES.
  expect(shelves).toEqual(SHELVES)
})

// The first three names exist on every ordinary object and would pass a check with `in`. 'Cube'
// shows that case matters, and 1 and null that values other than text are refused without an
// exception.
test.each(['constructor', 'toString', '__proto__', 'Cube', '', 1, null])(
  '%p names no cabinet type',
  (id) => expect(own(CABINET_TYPES, id)).toBe(false),
)
