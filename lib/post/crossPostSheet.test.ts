import { track } from '@/lib/core/analytics'
import { buildCrossPostPayload, runCrossPostAction } from '@/lib/post/crossPost'
import {
  closeCrossPostSheet,
  crossPostFromSheet,
  dismissCrossPostSheet,
  openCrossPostSheet,
  useCrossPostSheet,
} from '@/lib/post/crossPostSheet'

jest.mock('@react-native-async-storage/async-storage', () => ({}))
jest.mock('@/lib/core/analytics', () => ({
  ...jest.requireActual('@/lib/core/analytics'),
  track: jest.fn(),
}))
jest.mock('@/lib/post/crossPost', () => ({
  ...jest.requireActual('@/lib/post/crossPost'),
  runCrossPostAction: jest.fn(),
}))
const run = jest.mocked(runCrossPostAction)
const events = () => jest.mocked(track).mock.calls.map(([name]) => name)
const shown = () => useCrossPostSheet.getState().shown

const payload = buildCrossPostPayload({ postId: 'p', imageCount: 1, firstImagePath: 'a.jpg' })
/** Starts an action. The returned `end` finishes it. */
function startAction(target: 'threads' | 'line') {
  let end = (_ran: boolean) => {}
  run.mockReturnValueOnce(new Promise((resolve) => (end = resolve)))
  const ended = crossPostFromSheet(target)
  const notify = run.mock.lastCall![3]!.notify!
  return { notify, end: (ran: boolean) => (end(ran), ended) }
}

beforeEach(() => {
  closeCrossPostSheet()
  jest.clearAllMocks()
  openCrossPostSheet(payload, 'post_publish')
})

test('several platforms can be tried, one at a time', async () => {
  const first = startAction('threads')
  await crossPostFromSheet('line')
  expect(run).toHaveBeenCalledTimes(1)
  first.notify('copied', 'success')
  await first.end(true)
  await startAction('line').end(true)
  expect(shown()).toMatchObject({ tried: ['threads', 'line'], busy: false })
  dismissCrossPostSheet()
  expect(events()).toEqual(['cross_post_sheet_shown'])
})

test('an action that was refused leaves no trace', async () => {
  await startAction('threads').end(false)
  expect(shown()).toMatchObject({ tried: [], status: null, busy: false })
  dismissCrossPostSheet()
  expect(events()).toEqual(['cross_post_sheet_shown', 'cross_post_sheet_dismissed'])
})

test('a late result is not shown when the sheet opens again, even for the same post', async () => {
  const late = startAction('threads')
  dismissCrossPostSheet()
  openCrossPostSheet(payload, 'post_publish')
  late.notify('failed', 'error')
  await late.end(true)
  expect(shown()).toMatchObject({ tried: [], status: null, busy: false })
})
