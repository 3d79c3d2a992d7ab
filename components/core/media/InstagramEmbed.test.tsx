import { act, fireEvent, render, screen } from '@testing-library/react-native'
import { AppState, Linking, type AppStateStatus } from 'react-native'
import type { WebViewProps } from 'react-native-webview'

import { PostVideoEmbed } from '@/components/core/media/PostVideoEmbed'
import '@/lib/core/texts/i18n'

const mockPages: WebViewProps[] = []
jest.mock('react-native-webview', () => ({
  WebView: (props: WebViewProps) => {
    mockPages.push(props)
    return null
  },
}))
jest.mock('react-native-youtube-iframe', () => 'YoutubePlayer')

const FAILED = 'Instagram 嵌入無法載入'
const LOADING = '正在載入 Instagram…'
const SHOWN = 'Instagram Reel'

const page = () => mockPages.at(-1)!
const channelOf = ({ source }: WebViewProps) =>
  /channel = '([^']+)'/.exec((source as { html: string }).html)![1]!
const send = (type: string, channel = channelOf(page())) =>
  act(() =>
    page().onMessage?.({ nativeEvent: { data: JSON.stringify({ channel, type }) } } as never),
  )
function asks(url: string, isTopFrame = true) {
  let loads: boolean | undefined
  act(() => {
    loads = page().onShouldStartLoadWithRequest?.({ url, isTopFrame } as never)
  })
  return loads
}

let setAppState: (state: AppStateStatus) => void
const open = jest.spyOn(Linking, 'openURL')

beforeEach(() => {
  jest.useFakeTimers()
  mockPages.length = 0
  open.mockReset().mockResolvedValue(true)
  AppState.currentState = 'active'
  jest.spyOn(AppState, 'addEventListener').mockImplementation((_type, listener) => {
    setAppState = listener as typeof setAppState
    return { remove: () => {} }
  })
})
afterEach(() => jest.useRealTimers())

const onStatus = jest.fn()
const reel = (videoId = 'C1', active = true) => (
  <PostVideoEmbed
    provider="instagram"
    width={300}
    aspectRatio={1}
    blurred={false}
    isShort
    videoId={videoId}
    active={active}
    onStatus={onStatus}
  />
)

test('a reel that appears in time stays, whatever the script says later', () => {
  render(reel())
  send('script-ready')
  expect(screen.getByLabelText(LOADING)).toBeTruthy()
  act(() => jest.advanceTimersByTime(19_000))
  send('embed-frame', 'ig-other')
  expect(screen.getByLabelText(LOADING)).toBeTruthy()
  send('embed-frame')
  send('script-ready')
  act(() => jest.advanceTimersByTime(60_000))
  expect(screen.getByLabelText(SHOWN)).toBeTruthy()
})

test('a reel that does not appear in time fails, and a retry loads a new page', () => {
  render(reel())
  send('script-ready')
  const channel = channelOf(page())
  act(() => jest.advanceTimersByTime(20_000))
  expect(onStatus).toHaveBeenLastCalledWith('timeout')
  expect(screen.getByText(FAILED)).toBeTruthy()
  fireEvent.press(screen.getByText('重新載入'))
  expect(screen.getByLabelText(LOADING)).toBeTruthy()
  expect(channelOf(page())).not.toBe(channel)
  act(() => jest.advanceTimersByTime(19_999))
  expect(screen.queryByText(FAILED)).toBeNull()
  act(() => jest.advanceTimersByTime(1))
  expect(screen.getByText(FAILED)).toBeTruthy()
})

test('the page is only mounted while it is in view and the app is in the foreground', () => {
  render(reel('C1', false))
  expect(mockPages).toHaveLength(0)
  screen.rerender(reel())
  send('embed-frame')
  act(() => setAppState('background'))
  expect(screen.queryByLabelText(SHOWN)).toBeNull()
  act(() => setAppState('active'))
  expect(screen.getByLabelText(LOADING)).toBeTruthy()
  screen.rerender(reel('no reel'))
  expect(screen.getByText(FAILED)).toBeTruthy()
  expect(screen.queryByText('重新載入')).toBeNull()
})

test.each([
  ['about:blank', true, true, false],
  ['https://www.instagram.com/reel/C1/embed/', true, true, false],
  ['https://www.instagram.com/reel/C2/embed/', true, false, true],
  ['https://www.instagram.com/reel/C2/embed/', false, true, false],
  ['https://www.instagram.com/someone/', true, false, true],
  ['https://example.com/', true, false, false],
  ['https://example.com/', false, false, false],
  ['javascript:alert(1)', true, false, false],
])('%s (top frame: %s) loads: %s, opens outside: %s', (url, isTopFrame, loads, opens) => {
  render(reel())
  expect(asks(url, isTopFrame)).toBe(loads)
  expect(open.mock.calls).toEqual(opens ? [[url]] : [])
})

test('a message appears when the system cannot open Instagram', async () => {
  render(reel())
  open.mockRejectedValueOnce(new Error('no app'))
  await act(async () => void asks('https://www.instagram.com/someone/'))
  expect(screen.getByText('無法開啟 Instagram，請稍後再試。')).toBeTruthy()
  await act(async () => void fireEvent.press(screen.getByText('在 Instagram 開啟')))
  expect(open).toHaveBeenLastCalledWith('https://www.instagram.com/reel/C1/')
  expect(screen.getByLabelText(LOADING)).toBeTruthy()
})
