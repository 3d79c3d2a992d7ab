import {
  decideContestEdit,
  imagesChanged,
  parseConstraints,
  videosChanged,
  type ContestConstraintsRecord,
} from '@/lib/contests/editRules'

const contest = (contest_id: string) => ({ contest_id, slug: contest_id, name: {} })
const [a, b, c] = ['a', 'b', 'c'].map(contest)

const FREE: ContestConstraintsRecord = {
  post_id: 'post',
  locked: false,
  lock_contests: [],
  withdraw_ack: [],
  image_ack: [],
}
const LOCKED = { ...FREE, locked: true, lock_contests: [a!] }
const COMPETING = { ...LOCKED, withdraw_ack: [a!, b!] }
const SHOWN = { ...FREE, image_ack: [b!, c!] }

const NOTHING = {
  turnsSensitive: false,
  turnsProfileOnly: false,
  imagesChanged: false,
  videosChanged: false,
  captionChanged: false,
}
const PROCEED = { kind: 'proceed', ack: [] }
const blocked = (what: string) => ({ kind: 'blocked', contests: [a], what })

test.each([
  ['a post in no contest can be edited', null, { imagesChanged: true }, PROCEED],
  ['the labels of a locked post can be edited', LOCKED, {}, PROCEED],
  ['the videos of a locked post are blocked', LOCKED, { videosChanged: true }, blocked('media')],
  ['the caption of a locked post is blocked', LOCKED, { captionChanged: true }, blocked('caption')],
  [
    'media and caption are blocked together',
    LOCKED,
    { imagesChanged: true, captionChanged: true },
    blocked('both'),
  ],
  [
    'a locked post that leaves no contest stays locked',
    LOCKED,
    { turnsProfileOnly: true, captionChanged: true },
    blocked('caption'),
  ],
  [
    'a locked post that leaves its contests can be edited',
    COMPETING,
    { turnsProfileOnly: true, captionChanged: true },
    { kind: 'confirm', withdraw: [a, b], image: [], ack: ['a', 'b'] },
  ],
  ['videos of a post in published results can be edited', SHOWN, { videosChanged: true }, PROCEED],
  [
    'pictures of a post in published results need a confirmation',
    SHOWN,
    { imagesChanged: true },
    { kind: 'confirm', withdraw: [], image: [b, c], ack: ['b', 'c'] },
  ],
  [
    'a contest in both lists is confirmed once',
    { ...COMPETING, image_ack: [b!, c!] },
    { turnsSensitive: true, imagesChanged: true },
    { kind: 'confirm', withdraw: [a, b], image: [b, c], ack: ['a', 'b', 'c'] },
  ],
])('%s', (_, constraints, changes, decision) => {
  expect(decideContestEdit(constraints, { ...NOTHING, ...changes })).toEqual(decision)
})

const crop = { x: 0.1, y: 0, w: 0.5, h: 1 }
const one = { path: 'one', crop }
const two = { path: 'two', crop: null }

test.each([
  ['unchanged', [one, two], false],
  [
    'a crop that differs by a rounding error',
    [{ ...one, crop: { ...crop, x: 0.1 + 5e-10 } }, two],
    false,
  ],
  ['another crop', [{ ...one, crop: { ...crop, x: 0.100001 } }, two], true],
  ['a removed crop', [{ ...one, crop: null }, two], true],
  ['another order', [two, one], true],
  ['one removed', [one], true],
  ['one replaced', [one, { added: true as const }], true],
])('pictures: %s', (_, after, changed) => {
  expect(imagesChanged([one, two], after)).toBe(changed)
})

test('a new order of videos counts as a change', () => {
  expect(videosChanged(['a', 'b'], ['a', 'b'])).toBe(false)
  expect(videosChanged(['a', 'b'], ['b', 'a'])).toBe(true)
  expect(videosChanged(['a'], [])).toBe(true)
})

test('invalid parts of a response count as missing', () => {
  expect(parseConstraints([])).toBeNull()
  expect(
    parseConstraints({
      locked: 'yes',
      lock_contests: [{ slug: 'nameless' }, { contest_id: 'a', name: 'A' }],
      image_ack: [{ contest_id: 'b', name: { en: 'B', fr: 'B', ja: 1 } }],
    }),
  ).toEqual({
    post_id: '',
    locked: false,
    lock_contests: [{ contest_id: 'a', slug: '', name: {} }],
    withdraw_ack: [],
    image_ack: [{ contest_id: 'b', slug: '', name: { en: 'B' } }],
  })
})
