import { act, renderHook } from '@testing-library/react-native'

import { usePickDedupe } from '@/lib/core/images/pickDedupe'
import { i18n } from '@/lib/core/texts/i18n'
import { toast } from '@/lib/core/toast'

jest.mock('@/lib/core/toast', () => ({ toast: jest.fn() }))

const photo = (uri: string) => ({ uri, fileName: 'a.jpg', fileSize: 9, width: 4, height: 3 })

/** A form whose files are hashed only when the test calls `readFiles`. */
function openForm() {
  const answers: (() => void)[] = []
  const hasher = (uri: string) =>
    new Promise<string>((resolve) => answers.push(() => resolve(uri.replace(/\d/, ''))))
  const images = [photo('cat1')]
  const { result, unmount } = renderHook(() => usePickDedupe(hasher))
  const results: { fresh: string[]; skipped: number }[] = []
  return {
    hook: result,
    unmount,
    results,
    pick: (...uris: string[]) =>
      act(async () =>
        result.current.pickDedupe(
          uris.map(photo),
          () => images,
          ({ fresh, skipped }) => {
            images.push(...fresh)
            results.push({ fresh: fresh.map(({ uri }) => uri), skipped })
          },
        ),
      ),
    readFiles: () =>
      act(async () => {
        while (answers.length) {
          answers.shift()?.()
          await new Promise(setImmediate)
        }
      }),
  }
}

beforeEach(() => jest.mocked(toast).mockClear())

test('a pick that needs no file contents gives its result at once', async () => {
  const { pick, results, hook } = openForm()
  await pick('cat1')
  expect(results).toEqual([{ fresh: [], skipped: 1 }])
  expect(hook.current.blockIfPicking()).toBe(false)
  expect(toast).not.toHaveBeenCalled()
})

test('picks are handled in order, each compared with what the earlier ones added', async () => {
  const { pick, results, readFiles, hook } = openForm()
  await pick('dog1')
  await pick('dog2', 'cat1')
  expect(results).toEqual([])
  expect(hook.current.picking).toBe(true)
  expect(hook.current.blockIfPicking()).toBe(true)
  expect(toast).toHaveBeenCalledWith(i18n.t('compose:picking.processing'), 'info')
  await readFiles()
  expect(results).toEqual([
    { fresh: ['dog1'], skipped: 0 },
    { fresh: [], skipped: 2 },
  ])
  expect(hook.current.picking).toBe(false)
})

test('an unmounted form gets no result', async () => {
  const { pick, results, readFiles, unmount } = openForm()
  await pick('dog1')
  unmount()
  await readFiles()
  expect(results).toEqual([])
})

test('a failing handler is reported, and later picks go on', async () => {
  const warn = jest.spyOn(console, 'warn').mockImplementation(() => {})
  const { hook, pick, results, readFiles } = openForm()
  await act(async () =>
    hook.current.pickDedupe(
      [photo('dog1')],
      () => [photo('cat1')],
      () => {
        throw new Error('full')
      },
    ),
  )
  await pick('cow1')
  await readFiles()
  expect(toast).toHaveBeenCalledWith(i18n.t('compose:picking.addFailed'), 'error')
  expect(results).toEqual([{ fresh: ['cow1'], skipped: 0 }])
  warn.mockRestore()
})
