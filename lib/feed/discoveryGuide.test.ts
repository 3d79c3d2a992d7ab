import AsyncStorage from '@react-native-async-storage/async-storage'

import {
  cardVariant,
  decideHint,
  decideHomeSlot,
  endCardStay,
  guideScope,
  guideStorageKey,
  markGuide,
  markGuideShown,
  parseGuideFlags,
  pickChipHintCandidate,
  sessionInfo,
  setGuideScope,
  useGuideStore,
  type GuideFlags,
  type GuideScope,
  type GuideSession,
} from '@/lib/feed/discoveryGuide'

const fresh = useGuideStore.getState()
/** Restarts the app: only what is stored is left. */
const restart = () => useGuideStore.setState(fresh, true)
const stored = async (scope: GuideScope) =>
  parseGuideFlags(await AsyncStorage.getItem(guideStorageKey(scope)))
const settled = () => new Promise((resolve) => setTimeout(resolve, 0))

beforeEach(async () => {
  await setGuideScope(null)
  restart()
  await AsyncStorage.clear()
})

const unseen: GuideSession = {
  shownThisSession: [],
  hintThisSession: null,
  checklistSeenThisSession: false,
  cardStayEnded: false,
}
const ready = (flags: GuideFlags = {}) => ({ scope: 'guest', status: 'ready', flags }) as const

test.each<[string, Parameters<typeof decideHomeSlot>, ReturnType<typeof decideHomeSlot>]>([
  ['a new reader', ['hidden', ready(), 'guest', unseen], 'discovery'],
  ['progress unknown', ['pending', ready(), 'guest', unseen], null],
  ['tasks left', ['visible', { ...ready(), status: 'unavailable' }, 'guest', unseen], 'checklist'],
  [
    'tasks done in this run',
    ['hidden', ready(), 'guest', { ...unseen, checklistSeenThisSession: true }],
    null,
  ],
  ['flags of another reader', ['hidden', ready(), 'member:a', unseen], null],
  ['flags unreadable', ['none', { ...ready(), status: 'unavailable' }, 'guest', unseen], null],
  ['dismissed', ['hidden', ready({ cardDismissed: true }), 'guest', unseen], null],
  [
    'both goals reached',
    ['hidden', ready({ completedCategory: true, completedMarket: true }), 'guest', unseen],
    null,
  ],
  ['shown in an earlier run', ['hidden', ready({ cardShown: true }), 'guest', unseen], null],
  [
    'still shown in this run',
    ['hidden', ready({ cardShown: true }), 'guest', { ...unseen, shownThisSession: ['card'] }],
    'discovery',
  ],
  [
    'shown before the reader left the screen',
    [
      'hidden',
      ready({ cardShown: true }),
      'guest',
      { ...unseen, shownThisSession: ['card'], cardStayEnded: true },
    ],
    null,
  ],
])('home slot: %s', (_, decision, expected) => {
  expect(decideHomeSlot(...decision)).toBe(expected)
})

test.each<[string, GuideFlags, Partial<GuideSession>, boolean]>([
  ['a new reader', {}, {}, true],
  ['category goal reached', { completedCategory: true }, { hintThisSession: 'chipHint' }, false],
  ['dismissed', { chipHintDismissed: true }, { hintThisSession: 'chipHint' }, false],
  [
    'already shown in this run',
    { chipHintShown: true },
    { hintThisSession: 'chipHint', shownThisSession: ['card', 'chipHint'] },
    true,
  ],
  ['the other hint was shown first', {}, { hintThisSession: 'exploreHint' }, false],
  ['the card was shown first', {}, { shownThisSession: ['card'] }, false],
  ['shown in an earlier run', { chipHintShown: true }, {}, false],
])('chip hint: %s', (_, flags, info, expected) => {
  expect(decideHint('chipHint', ready(flags), 'guest', { ...unseen, ...info })).toBe(expected)
})

test('the card explains only what the reader has not done yet', () => {
  expect(cardVariant({})).toBe('both')
  expect(cardVariant({ completedCategory: true })).toBe('market')
  expect(cardVariant({ completedMarket: true })).toBe('category')
})

test.each([
  [null, {}],
  ['{broken', {}],
  ['["cardShown"]', {}],
  ['null', {}],
  ['{"cardShown":"true","chipHintShown":true,"other":true}', { chipHintShown: true }],
])('stored flags %s', (text, flags) => expect(parseGuideFlags(text)).toEqual(flags))

test('a card shows during one visit to the home screen, and not after a restart', async () => {
  const slot = () => {
    const snapshot = useGuideStore.getState()
    return decideHomeSlot('none', snapshot, 'guest', sessionInfo('guest', snapshot))
  }
  await setGuideScope(guideScope({ memberUid: undefined, isGuestReader: true }))
  endCardStay()
  expect(slot()).toBe('discovery')
  expect(markGuideShown('card')).toBe(true)
  expect(markGuideShown('card')).toBe(false)
  expect(slot()).toBe('discovery')
  endCardStay()
  expect(slot()).toBeNull()

  await settled()
  await setGuideScope(null)
  restart()
  await setGuideScope('guest')
  expect(slot()).toBeNull()
})

test('flags set while loading are merged; a slow read of another reader is ignored', async () => {
  await AsyncStorage.setItem(guideStorageKey('guest'), '{"cardDismissed":true}')
  await AsyncStorage.setItem(guideStorageKey('member:a'), '{"cardShown":true}')
  const slow = setGuideScope('guest')
  const current = setGuideScope('member:a')
  markGuide('completedMarket')
  markGuide('completedCategory', 'guest')
  await Promise.all([slow, current])

  const flags = { cardShown: true, completedMarket: true }
  expect(useGuideStore.getState()).toMatchObject({ scope: 'member:a', status: 'ready' })
  expect(useGuideStore.getState().flags).toEqual(flags)
  await settled()
  expect(await stored('member:a')).toEqual(flags)
  expect(await stored('guest')).toEqual({ cardDismissed: true })
})

test('flags that cannot be read are not overwritten', async () => {
  await AsyncStorage.setItem(guideStorageKey('guest'), '{"cardShown":true}')
  jest.spyOn(AsyncStorage, 'getItem').mockRejectedValueOnce(new Error('full'))
  await setGuideScope('guest')
  markGuide('cardDismissed')
  expect(useGuideStore.getState()).toMatchObject({
    status: 'unavailable',
    flags: { cardDismissed: true },
  })
  await settled()
  expect(await stored('guest')).toEqual({ cardShown: true })
})

test('the chip hint goes to the first post in view that has a category', () => {
  const item = (id: string, categories: string[] | null, isViewable = true) => ({
    isViewable,
    item: { id, categories },
  })
  const items = [item('a', null), item('b', []), item('c', ['figma'], false), item('d', ['figma'])]
  expect(pickChipHintCandidate(items)).toBe('d')
  expect(pickChipHintCandidate(items.slice(0, 3))).toBeNull()
})
