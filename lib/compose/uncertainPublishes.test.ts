import type AsyncStorage from '@react-native-async-storage/async-storage'

import {
  forgetPostPublishUncertainty,
  loadPostPublishUncertainties,
  MAX_POST_PUBLISH_UNCERTAINTIES,
  rememberPostPublishUncertainty,
  repairPostPublishUncertainties,
} from '@/lib/compose/uncertainPublishes'

const storage = jest.requireMock<typeof AsyncStorage>('@react-native-async-storage/async-storage')
beforeEach(() => storage.clear())

const KEY = 'draft:v1:mei:post-uncertain'
const fingerprint = (n: number) => n.toString(16).padStart(64, '0')
const yes = () => true

test('parallel attempts are all remembered; beyond the limit, the oldest are dropped', async () => {
  const attempts = Array.from({ length: MAX_POST_PUBLISH_UNCERTAINTIES + 1 }, (_, n) =>
    fingerprint(n),
  )
  await Promise.all(
    [...attempts, attempts.at(-1)!].map((one) => rememberPostPublishUncertainty('mei', one, yes)),
  )
  expect(await loadPostPublishUncertainties('mei')).toEqual(attempts.slice(1))
  await forgetPostPublishUncertainty('mei', attempts[5]!, yes)
  expect(await loadPostPublishUncertainties('mei')).not.toContain(attempts[5])
})

test('nothing is written for a member who has signed out meanwhile', async () => {
  let asked = 0
  await rememberPostPublishUncertainty('mei', fingerprint(1), () => ++asked < 2)
  expect(await storage.getItem(KEY)).toBeNull()
})

test('a damaged list fails until it is repaired, which keeps its valid entries', async () => {
  await storage.setItem(KEY, JSON.stringify([fingerprint(1), 7]))
  await expect(loadPostPublishUncertainties('mei')).rejects.toThrow()
  const repair = () => repairPostPublishUncertainties('mei', [fingerprint(2), fingerprint(1)], yes)
  expect(await repair()).toBe(true)
  expect(await loadPostPublishUncertainties('mei')).toEqual([fingerprint(1), fingerprint(2)])
  expect(await repair()).toBe(false)
})
