import { createTapClassifier } from '@/lib/core/media/tapClassifier'

function start() {
  const events: string[] = []
  const classifier = createTapClassifier({
    windowMs: 280,
    onSingle: () => events.push('single'),
    onDouble: () => events.push('double'),
  })
  const touch = (success = true) => {
    classifier.begin()
    classifier.end(success)
  }
  return { classifier, touch, events }
}

beforeEach(() => jest.useFakeTimers())
afterEach(() => jest.useRealTimers())

test.each([
  ['two quick taps are a double tap', [0, 279], ['double']],
  ['two slow taps are single taps', [0, 281], ['single', 'single']],
  ['three quick taps are a double tap and a single one', [0, 100, 100], ['double', 'single']],
])('%s', (_what, pauses, expected) => {
  const { touch, events } = start()
  for (const pause of pauses) {
    jest.advanceTimersByTime(pause)
    touch()
  }
  jest.advanceTimersByTime(279)
  expect(events).toEqual(expected.at(-1) === 'single' ? expected.slice(0, -1) : expected)
  jest.advanceTimersByTime(1)
  expect(events).toEqual(expected)
})

test('a swipe cancels the tap before it, and `dispose` cancels a waiting tap', () => {
  const { classifier, touch, events } = start()
  touch()
  touch(false)
  jest.runAllTimers()
  touch()
  classifier.dispose()
  jest.runAllTimers()
  expect(events).toEqual([])
  touch()
  jest.runAllTimers()
  expect(events).toEqual(['single'])
})
