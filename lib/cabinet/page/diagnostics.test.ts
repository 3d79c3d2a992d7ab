import {
  canUseCabinetLabDiagnostics,
  EMPTY_LAB_LOG,
  formatLabLog,
  labLogAfter,
  mergedLabLog,
  type LabLog,
} from '@/lib/cabinet/page/labLog'
import { parseLabMessage, type LabMessage } from '@/lib/cabinet/page/labMessages'
import { buildLabProbeScript } from '@/lib/cabinet/page/labProbe'

const MEI = '0a1b2c3d-0000-4000-8000-000000000001'

test('only members on the list may see the diagnostics', () => {
  // Only the member's id is lower-cased before the comparison, so the list itself has to hold
  // lower-case ids.
  expect(canUseCabinetLabDiagnostics(MEI.toUpperCase(), [MEI])).toBe(true)
  expect(canUseCabinetLabDiagnostics(MEI, [])).toBe(false)
  expect(canUseCabinetLabDiagnostics('', [''])).toBe(false)
})

const message = (fields: LabMessage) => ({ type: 'message', message: fields }) as const
const load = { type: 'loadStart', url: 'https://lab.example/' } as const

test('frequent events don’t push failures out of the log', () => {
  // The crash goes to the pinned list. Of the 250 page events the other list keeps 51 to 250, so
  // the merged log has 201 entries and still begins with the crash.
  let log: LabLog = labLogAfter(EMPTY_LAB_LOG, { type: 'processTerminated' }, 0)
  for (let i = 1; i <= 250; i++) {
    log = labLogAfter(log, message({ kind: 'event', name: 'error', detail: String(i) }), i)
  }
  expect(log.other).toHaveLength(200)
  expect(mergedLabLog(log)[0]).toMatchObject({ kind: 'crash' })
  expect(mergedLabLog(log).at(-1)).toMatchObject({ text: 'error: 250' })
})

test('the copied log contains loads, long frame gaps and the latest probe', () => {
  // A gap of 249 ms gets no line of its own but still counts as a sample. That's why the text
  // below has one fps line, nothing at .001Z, and "over 2 samples".
  const gap = (maxGapMs: number) => message({ kind: 'fps', frames: 290, maxGapMs })
  const events = [load, gap(249), gap(250), message({ kind: 'probe', data: { webgl2: true } })]
  const log = events.reduce<LabLog>(
    (before, event, t) => labLogAfter(before, event, t),
    EMPTY_LAB_LOG,
  )
  expect(formatLabLog(log)).toBe(
    [
      '1970-01-01T00:00:00.000Z [load] start https://lab.example/',
      '1970-01-01T00:00:00.002Z [fps] frames=290 maxGapMs=250',
      '1970-01-01T00:00:00.003Z [probe] {"webgl2":true}',
      'pacing last 5s: 290 frames, longest gap 250 ms; worst gap 250 ms over 2 samples',
      'probe {"webgl2":true}',
    ].join('\n'),
  )
  // With no entries the first part is an empty text, but it's still joined to the pacing line,
  // hence the leading line break.
  expect(formatLabLog(EMPTY_LAB_LOG)).toBe('\npacing No frame pacing yet')
})

test('the probe reports on the page without flooding the app or breaking the page', async () => {
  jest.useFakeTimers()
  const heard: (LabMessage | null)[] = []
  const listeners = new Map<string, (event: object) => void>()
  const target = {
    addEventListener: (name: string, listener: () => void) => listeners.set(name, listener),
  }
  const page = {
    ...target,
    ReactNativeWebView: {
      postMessage: (text: string) => heard.push(parseLabMessage(text, 'lab-1')),
    },
  }
  const script = new Function('window', 'document', 'navigator', buildLabProbeScript('lab-1'))
  const run = () => script(page, { ...target, readyState: 'complete' }, { userAgent: 'Engine' })
  run()
  // The second run stops at the flag that the first one left on the page object; otherwise two
  // probes would be heard below.
  run()
  // Advancing by zero lets the probe's promises settle without reaching the five-second timers.
  await jest.advanceTimersByTimeAsync(0)
  expect(heard).toEqual([
    {
      kind: 'probe',
      data: expect.objectContaining({
        userAgent: 'Engine',
        webgl2: false,
        localStorage: false,
        storageEstimate: null,
        photosCount: null,
        photosCountSkipped: true,
      }),
    },
  ])

  heard.length = 0
  for (let i = 0; i < 300; i++) listeners.get('error')?.({ message: 'No such thing' })
  expect(heard).toHaveLength(20)
  // The window's timer was set before the second probe's, so it fires first: it reports 300 − 20 =
  // 280 dropped events, and the probe comes last.
  await jest.advanceTimersByTimeAsync(5_000)
  expect(heard.slice(20)).toContainEqual({ kind: 'event', name: 'events-dropped', detail: '280' })
  expect(heard.at(-1)).toMatchObject({ kind: 'probe' })
  jest.useRealTimers()
})
