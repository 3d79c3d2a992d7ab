/*
 * Checks how device tags, stored keys and a stored choice lead to a language, and how the
 * preference store copes with slow or failing storage. The pure functions are imported directly.
 * The store keeps its state in module variables, so its tests go through `startApp`, which loads
 * new copies of the storage mock, the store and `i18n`. The device tags and the report mock live
 * outside those copies, which lets a test change or inspect them at any point.
 */
import type AsyncStorage from '@react-native-async-storage/async-storage'

import {
  looksLikeExistingInstall,
  mapTagToLocale,
  resolveSystemLocale,
} from '@/lib/core/texts/language'

/**
 * The tag from `Intl` is tried first. The platform tag is one the app doesn't support and would
 * lead to English, so a result of `ja` shows that the `Intl` tag was used.
 */
const mockTags = { formatting: 'ja-JP', platform: 'fr_FR' }
jest.mock('expo-localization', () => ({
  getLocales: () => [{ languageTag: mockTags.platform }],
}))
const mockReport = jest.fn()
jest.mock('@/lib/core/texts/errors', () => ({
  // The wrapper looks up `mockReport` only when called. Jest moves this mock above the imports, so
  // the factory runs before that constant has its value.
  reportBackgroundFailure: (...report: unknown[]) => mockReport(...report),
}))

/** The preference is read once per run of the app, so every test starts a new one. */
function startApp() {
  // Has to come before the requires below: they then share one new module registry, so the storage
  // and `i18n` returned here are the ones the store uses.
  jest.resetModules()
  const storage = jest.requireMock<typeof AsyncStorage>('@react-native-async-storage/async-storage')
  const { useLocalePref } =
    jest.requireActual<typeof import('@/lib/core/texts/language')>('./language')
  const { i18n } = jest.requireActual<typeof import('@/lib/core/texts/i18n')>('./i18n')
  // `getState` returns a snapshot, so `pref` is a function that reads the current state at each
  // call.
  return { storage, i18n, pref: () => useLocalePref.getState() }
}

beforeEach(() => {
  mockReport.mockClear()
  mockTags.formatting = 'ja-JP'
  jest
    .spyOn(Intl, 'DateTimeFormat')
    .mockImplementation(
      () => ({ resolvedOptions: () => ({ locale: mockTags.formatting }) }) as Intl.DateTimeFormat,
    )
})
afterEach(() => {
  jest.restoreAllMocks()
  jest.useRealTimers()
})

// Only the first subtag counts, trimmed and in lower case: ' EN-GB ' becomes 'en'. It has to match
// as a whole, so 'jam' isn't taken for Japanese.
test.each([
  ['zh-CN', 'zh-Hant'],
  ['zh_TW', 'zh-Hant'],
  [' EN-GB ', 'en'],
  ['jam', null],
  ['', null],
  [undefined, null],
])('the tag %j means %j', (tag, locale) => expect(mapTagToLocale(tag)).toBe(locale))

test('the app uses the first language of the device that it knows, else English', () => {
  expect(resolveSystemLocale(['fr-FR', 'ja_JP'])).toBe('ja')
  expect(resolveSystemLocale(['fr-FR'])).toBe('en')
  expect(resolveSystemLocale([])).toBe('en')
})

// The last row holds near misses: 'sb-other' lacks the '-auth-token' ending, 'drafts' lacks the
// 'draft:v1:' prefix, and the language preference itself is no sign of earlier use.
test.each([
  [['push-token'], true],
  [['draft:v1:abc'], true],
  [['sb-project-auth-token'], true],
  [['lang-pref', 'sb-other', 'drafts'], false],
])('whether the keys %j show earlier use: %s', (keys, used) =>
  expect(looksLikeExistingInstall(keys)).toBe(used),
)

test.each([
  ['a new install follows the device', {}, 'system', 'ja'],
  ['an install in use stays in Chinese', { 'theme-pref': 'dark' }, 'zh-Hant', 'zh-Hant'],
  ['a choice is kept', { 'lang-pref': 'en', 'theme-pref': 'dark' }, 'en', 'en'],
  ['an unknown value is replaced', { 'lang-pref': 'fr' }, 'system', 'ja'],
])('%s', async (_name, stored, expected, locale) => {
  const { storage, i18n, pref } = startApp()
  await storage.multiSet(Object.entries(stored))
  // Both calls must share one read of the storage; the count of `getAllKeys` below would be 2
  // otherwise.
  await Promise.all([pref().hydrate(), pref().hydrate()])

  expect(pref()).toMatchObject({ pref: expected, locale, hydrated: true })
  expect(i18n.language).toBe(locale)
  expect(await storage.getItem('lang-pref')).toBe(expected)
  // A valid stored choice returns before the keys are listed. The other rows, including the
  // unknown 'fr', need the keys to pick a default.
  expect(storage.getAllKeys).toHaveBeenCalledTimes(expected === 'en' ? 0 : 1)
  expect(mockReport).toHaveBeenCalledTimes(
    'lang-pref' in stored && stored['lang-pref'] === 'fr' ? 1 : 0,
  )
})

test('a storage that is too slow leaves the app in Chinese and stores nothing later', async () => {
  jest.useFakeTimers()
  const { storage, pref } = startApp()
  let answer = (_value: string | null) => {}
  jest
    .mocked(storage.getItem)
    .mockImplementationOnce(() => new Promise((resolve) => (answer = resolve)))
  const hydration = pref().hydrate()
  // One millisecond short of `HYDRATE_TIMEOUT_MS`, so the next step lands exactly on the limit of
  // 2500.
  await jest.advanceTimersByTimeAsync(2499)
  expect(pref().hydrated).toBe(false)
  await jest.advanceTimersByTimeAsync(1)
  await hydration
  // The late answer lets `readPref` run on as for a first start. The timeout has already cleared
  // `mayStoreFirstRunPref`, so it must not write its default.
  answer(null)
  await jest.advanceTimersByTimeAsync(1000)

  expect(pref()).toMatchObject({ pref: 'zh-Hant', locale: 'zh-Hant', hydrated: true })
  expect(await storage.getItem('lang-pref')).toBeNull()
  expect(mockReport).toHaveBeenCalledWith('hydrate timeout', 'localePref.hydrate', 'warning')
})

test('an unreadable storage leaves the app in Chinese', async () => {
  const { storage, pref } = startApp()
  jest.mocked(storage.getItem).mockRejectedValueOnce(new Error('broken'))
  await pref().hydrate()
  expect(pref()).toMatchObject({ pref: 'zh-Hant', hydrated: true })
})

test('a choice made while the first start is still reading the storage stays stored', async () => {
  const { storage, pref } = startApp()
  const hydration = pref().hydrate()
  // `setPref` clears `mayStoreFirstRunPref` while `readPref` still waits for its first answer, so
  // the default for a first start isn't written over 'en'.
  await pref().setPref('en')
  await hydration
  expect(await storage.getItem('lang-pref')).toBe('en')
})

test('a choice holds for this run even when it cannot be stored', async () => {
  const { storage, i18n, pref } = startApp()
  // Only the first write fails. The language is applied before the write, so it changes although
  // the result is false.
  jest.mocked(storage.setItem).mockRejectedValueOnce(new Error('full'))
  expect(await pref().setPref('en')).toBe(false)
  expect([pref().locale, i18n.language]).toEqual(['en', 'en'])
  expect(await pref().setPref('ja')).toBe(true)
})

test('only the preference "system" follows the language of the device', async () => {
  const { i18n, pref } = startApp()
  // `refreshSystem` does nothing until hydration is done. With empty storage, hydration ends in
  // 'system', here Japanese.
  await pref().hydrate()
  mockTags.formatting = 'zh-CN'
  pref().refreshSystem()
  expect([pref().locale, i18n.language]).toEqual(['zh-Hant', 'zh-Hant'])

  await pref().setPref('ja')
  pref().refreshSystem()
  expect(pref().locale).toBe('ja')
})
