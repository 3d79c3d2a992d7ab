/*
 * Tests the messages between the app and the designer page: sync messages and the boundary that
 * filters them, injected scripts, the page's mode, diagnostics and the quality channel. Many cases
 * start from a valid message or address and change one thing, so that a refusal can be traced to
 * that change. The boundary and the bridge keep state, so the order of calls within their tests
 * matters.
 */
import { numberedRoom } from '@/lib/cabinet/fixture/syncWorld'
import { createInjection } from '@/lib/cabinet/page/addresses'
import { CabinetLabNativeBoundary } from '@/lib/cabinet/page/boundary'
import { parseLabMessage, parseNativeLabModeMessage } from '@/lib/cabinet/page/labMessages'
import { isAllowedLabNavigation } from '@/lib/cabinet/page/labPage'
import { encodeSyncMessage, parseSyncMessage } from '@/lib/cabinet/page/syncMessages'
import { createCabinetUiBridge, type PageWindow } from '@/lib/cabinet/page/uiBridge'
import {
  CABINET_UI_RECEIVER,
  encodeCabinetUiMessage,
  parseCabinetUiMessage,
} from '@/lib/cabinet/page/uiChannel'

// Jest lifts this above the imports, so modules that read the setting while loading already get
// the test address.
jest.mock('@/lib/core/settings', () => ({ settings: { cabinetLabUrl: 'https://lab.example/' } }))

const nonce = '01234567-89ab-cdef-0123-456789abcdef'
/**
 * Also serves as a second nonce: it is well formed, so a refusal can only come from its not
 * matching.
 */
const requestId = 'fedcba98-7654-3210-fedc-ba9876543210'
const source = {
  origin: 'https://lab.example',
  url: 'https://lab.example/cabinet-sync-v1/?embed=app&workspace=1&preview=1',
}
/**
 * The fields are spread last, after the envelope that every sync message shares.
 */
const sync = (fields: object) =>
  JSON.stringify({ channel: 'tandrelix.cabinet.sync', v: 1, nonce, ...fields })
const payload = numberedRoom(1)

test.each<[string, object, object]>([
  ['a greeting', { type: 'ready', localWriterLocks: true }, { localWriterLocks: true }],
  ['a failure with a malformed reason', { type: 'failed', reason: 'No Way' }, { type: 'failed' }],
  ['an edit', { type: 'layout_changed', changeId: requestId, payload }, { payload }],
  ['an applied room', { type: 'layout_applied', requestId, ok: true }, { result: 'applied' }],
  [
    'a room that wasn’t applied',
    { type: 'layout_applied', requestId, ok: false, reason: 'read_only' },
    { result: 'read_only' },
  ],
  [
    'an opened workspace with an edit',
    {
      type: 'workspace_opened',
      requestId,
      writable: true,
      legacyAvailable: false,
      draft: { changeId: requestId, payload },
    },
    { writable: true, draft: { changeId: requestId, payload } },
  ],
])('the app takes %s', (_name, fields, expected) => {
  // toMatchObject() compares just the listed fields, so a result may hold more than its row shows.
  expect(parseSyncMessage(sync(fields), nonce)).toMatchObject(expected)
  expect(parseSyncMessage(sync(fields), requestId)).toBeNull()
})

/**
 * A valid answer of a page that can't write. Two rows below add a draft or an older layout to it,
 * which such a page may not offer.
 */
const opened = { type: 'workspace_opened', requestId, writable: false, legacyAvailable: false }
// JSON.parse() silently keeps the last of two equal keys, so the duplicate field can't be noticed
// in the parsed object alone. The last row has fewer characters than the one before it, but 櫃
// takes three bytes in UTF-8, which makes 300,000 bytes.
test.each<[string, string]>([
  ['an unknown type', sync({ type: 'layout_received', requestId, ok: true })],
  ['an unknown field', sync({ type: 'ready', requestId })],
  ['a duplicate field', sync({ type: 'ready' }).replace('{', '{"v":1,')],
  ['an edit without a room', sync({ type: 'layout_changed', changeId: requestId, payload: {} })],
  ['success with a reason', sync({ type: 'layout_applied', requestId, ok: true, reason: null })],
  ['failure without a reason', sync({ type: 'layout_applied', requestId, ok: false })],
  ['a draft of a read-only page', sync({ ...opened, draft: { changeId: requestId, payload } })],
  [
    'an older layout to copy into a read-only page',
    sync({ ...opened, legacyAvailable: true, readOnlyReason: 'locks_unavailable' }),
  ],
  ['too many characters', sync({ type: 'failed', reason: 'x'.repeat(262_144) })],
  ['too many bytes', sync({ type: 'failed', reason: '櫃'.repeat(100_000) })],
])('the app refuses %s', (_name, text) => {
  expect(parseSyncMessage(text, nonce)).toBeNull()
})

test('a message that is parsed twice is only checked once', () => {
  const text = sync({ type: 'layout_changed', changeId: requestId, payload })
  // toBe() compares identity: the second call has to return the very object of the first, not an
  // equal copy.
  expect(parseSyncMessage(text, nonce)).toBe(parseSyncMessage(text, nonce))
})

describe('the boundary', () => {
  const hello = encodeSyncMessage(nonce, { type: 'hello' })
  const ready = sync({ type: 'ready' })
  // Runs a whole load. With another address, start() leaves the boundary idle, so finish() returns
  // false.
  const load = (address = source.url) => {
    const boundary = new CabinetLabNativeBoundary(source)
    boundary.start(address)
    return { boundary, isLoaded: boundary.finish(address) }
  }

  test('accepts messages from the trusted page after the greeting', () => {
    const { boundary, isLoaded } = load()
    expect(isLoaded).toBe(true)
    // No `hello` has been sent yet, so there is no nonce to compare with and even a correct
    // message is refused.
    expect(boundary.acceptsMessage(ready, source.origin)).toBe(false)
    expect(boundary.prepareSend(hello)).toBe(true)
    expect(boundary.acceptsMessage(ready, source.origin)).toBe(true)
    // Older web views report the whole address.
    expect(boundary.acceptsMessage(ready, source.url)).toBe(true)
    expect(boundary.acceptsMessage(ready, 'https://evil.example')).toBe(false)
    // A sender has to equal the origin or the whole page address; sharing the origin is not
    // enough.
    expect(boundary.acceptsMessage(ready, `${source.origin}/other`)).toBe(false)
    // The first `hello` has fixed the nonce for this load, and a later one can't replace it.
    expect(boundary.prepareSend(hello.replace(nonce, requestId))).toBe(false)
  })

  test('needs a new greeting after each load', () => {
    const { boundary } = load()
    boundary.prepareSend(hello)
    // Starting a load clears the nonce, even for the same address.
    boundary.start(source.url)
    boundary.finish(source.url)
    expect(boundary.acceptsMessage(ready, source.origin)).toBe(false)
    boundary.prepareSend(hello)
    // The new greeting would let messages through again, so the refusal below is due to dispose().
    boundary.dispose()
    expect(boundary.acceptsMessage(ready, source.origin)).toBe(false)
  })

  // The first row has the same parameters in another order: queries are compared as text, so this
  // already counts as another page.
  test.each([
    'https://lab.example/cabinet-sync-v1/?workspace=1&embed=app&preview=1',
    `${source.url}&more=1`,
    `${source.url}#top`,
    source.url.replace('//', '//me:secret@'),
    source.url.replace('https', 'http'),
    source.url.replace('cabinet-sync-v1/', ''),
    'about:blank',
  ])('does not trust %s', (address) => {
    expect(load(address).isLoaded).toBe(false)
  })
})

// Here any path, query or port of the host will do, unlike for sync. Plain HTTP, a user name or a
// longer host name still rules an address out.
test.each([
  ['about:blank', true],
  ['https://lab.example/anywhere?x=1#y', true],
  ['https://lab.example:8443/', true],
  ['http://lab.example/', false],
  ['https://me@lab.example/', false],
  ['https://lab.example.evil.example/', false],
  ['javascript:alert(1)', false],
])('without sync, the page may go to %s: %s', (address, isAllowed) => {
  expect(isAllowedLabNavigation(address)).toBe(isAllowed)
})

test('an injected script delivers any text, but only to the page that it was made for', () => {
  const received: string[] = []
  // Stands in for a browser window: a page that is its own `top` is the outermost one, while an
  // empty object as `top` makes it framed.
  const run = (href: string, isTop = true) => {
    const page: Record<string, unknown> = { take: (text: string) => received.push(text) }
    page.top = isTop ? page : {}
    const script = createInjection('take', '</script>\u2028"\\', source.url)
    // A raw `<` could end a script element early, so it must appear only in escaped form, as must
    // U+2028.
    expect(script).not.toMatch(/[<\u2028]/)

    new Function('window', 'location', script)(page, { href })
  }
  run(source.url)
  run(`${source.url}#top`)
  run(source.url, false)
  // One delivery out of three runs: the second address has a hash, and the third page isn't the
  // outermost.
  expect(received).toEqual(['</script>\u2028"\\'])
})

test('the page’s mode is only accepted with the right origin and token', () => {
  // A field given here replaces the default of the same name, which is how the wrong channel gets
  // in below.
  const text = (fields: object) =>
    JSON.stringify({ type: 'cabinet:mode', channel: 'lab-1', ...fields })
  const parse = (message: string, sender = source.url) =>
    parseNativeLabModeMessage(message, sender, 'lab-1', source.origin)
  expect(parse(text({ mode: 'photo' }))).toBe('photo')
  // The port is part of the origin, so the same host on another port is refused.
  expect(parse(text({ mode: 'photo' }), 'https://lab.example:8443')).toBeNull()
  expect(parse(text({ mode: 'photo', channel: 'lab-2' }))).toBeNull()
  expect(parse(text({ mode: 'photo', more: 1 }))).toBeNull()
  expect(parse(text({ mode: 'other' }))).toBeNull()
  // Trailing spaces are valid JSON, so only the length can be the reason here.
  expect(parse(text({ mode: 'photo' }) + ' '.repeat(256))).toBeNull()
})

// The second row shows that a run of control characters in a name shrinks to one space.
test.each<[string, object]>([
  ['{"kind":"fps","frames":300,"maxGapMs":17,"channel":"c"}', { frames: 300, maxGapMs: 17 }],
  [
    '{"kind":"event","name":"a\\r\\n\\tb","detail":5,"channel":"c"}',
    { kind: 'event', name: 'a b' },
  ],
  ['{"kind":"probe","data":{"x":1},"channel":"c"}', { data: { x: 1 } }],
])('diagnostics are read: %s', (text, expected) => {
  expect(parseLabMessage(text, 'c')).toMatchObject(expected)
  expect(parseLabMessage(text, 'd')).toBeNull()
})

// 1e999 is valid JSON but parses to Infinity, so the check for a finite number has to come after
// parsing.
test.each([
  '{"kind":"fps","frames":1e999,"maxGapMs":17,"channel":"c"}',
  '{"kind":"probe","data":[],"channel":"c"}',
  `{"kind":"event","name":"${'x'.repeat(101)}","channel":"c"}`,
  '{"kind":"other","channel":"c"}',
  '[]',
  '{',
])('invalid diagnostics are dropped: %s', (text) => {
  expect(parseLabMessage(text, 'c')).toBeNull()
})

const state = { level: 'high', real: 'on', panelOpen: false } as const

// The first two rows still parse to the same values, so the channel has to compare the text itself
// with its one accepted spelling. The casts let the encoder produce messages that its types
// forbid.
test.each<[string, string]>([
  ['extra spaces', encodeCabinetUiMessage(nonce, { type: 'open_quality' }).replace(':', ': ')],
  [
    'a number in another notation',
    encodeCabinetUiMessage(nonce, { type: 'open_quality' }).replace(':1', ':1.0'),
  ],
  ['characters other than ASCII', encodeCabinetUiMessage(nonce, { type: '櫃' as 'open_quality' })],
  ['a short nonce', encodeCabinetUiMessage('x'.repeat(15), { type: 'open_quality' })],
  ['a missing field', encodeCabinetUiMessage(nonce, { type: 'init' } as never)],
  ['an unknown field', encodeCabinetUiMessage(nonce, { type: 'panel_closed', ...state } as never)],
])('the quality channel refuses %s', (_name, text) => {
  expect(parseCabinetUiMessage(text)).toBeNull()
})

/**
 * Builds a page with a bridge attached. Unframed, it is its own parent and posts through
 * ReactNativeWebView; framed, it has a separate parent and no such object, so it needs a port.
 * Either way, the texts end up in `posted`.
 */
function newPage(isFramed: boolean) {
  const posted: string[] = []
  const listeners = new Map<string, (event: never) => void>()
  const page = {
    location: { href: source.url },
    ReactNativeWebView: isFramed ? undefined : { postMessage: (text: string) => posted.push(text) },
    addEventListener: (type: string, listener: () => void) => listeners.set(type, listener),
    removeEventListener: (type: string) => listeners.delete(type),
  } as unknown as PageWindow
  const parent = isFramed ? {} : page
  Object.assign(page, { top: parent, parent })
  const host = {
    onCapabilities: jest.fn(),
    getState: jest.fn((): { level: 'high'; real: 'on'; panelOpen: boolean } => state),
    isPhotoMode: jest.fn(() => false),
    onOpenQuality: jest.fn(),
  }
  const bridge = createCabinetUiBridge(host, 'https://app.example', page)
  // Empties `posted`, so each call tells only what was sent since the last one. A text that
  // doesn't parse with the nonce is returned as it is.
  const told = () =>
    posted.splice(0).map((text) => parseCabinetUiMessage(text, nonce)?.type ?? text)
  return { page, parent, host, bridge, posted, told, listeners }
}

const init = encodeCabinetUiMessage(nonce, { type: 'init', diagnostics: true })

test('the page only answers to the nonce of the first `init` message', () => {
  const { page, host, bridge, told } = newPage(false)
  const receive = page[CABINET_UI_RECEIVER]!
  // Before `init` there is no nonce to send with; the single state expected further down shows
  // that this call posts nothing.
  bridge.emitState()
  receive(encodeCabinetUiMessage(nonce, { type: 'open_quality' }))
  expect(host.onOpenQuality).not.toHaveBeenCalled()
  receive(init)
  // Neither another nonce nor a repeated `init` has an effect: the capabilities are reported once,
  // and one state goes out.
  receive(init.replace(nonce, requestId))
  receive(init)
  expect(host.onCapabilities.mock.calls).toEqual([[true]])
  expect(told()).toEqual(['quality_state'])
  receive(encodeCabinetUiMessage(nonce, { type: 'open_quality' }))
  expect(host.onOpenQuality).toHaveBeenCalledTimes(1)
  // The changed state is sent once although emitState() runs twice, and restoring the focus adds
  // no message here.
  host.getState.mockReturnValue({ ...state, panelOpen: true })
  bridge.emitState()
  bridge.emitState()
  bridge.restoreQualityFocus()
  bridge.openDiagnostics()
  expect(told()).toEqual(['quality_state', 'open_diagnostics'])
  bridge.dispose()
  expect(page[CABINET_UI_RECEIVER]).toBeUndefined()
})

test('a page that embeds the designer talks to it over a single message port', () => {
  const { parent, listeners, posted, told } = newPage(true)
  // Plays the port that the parent hands over. The bridge is expected to set `onmessage`, through
  // which the test then delivers `init`.
  const port = {
    onmessage: null as ((event: { data: string }) => void) | null,
    postMessage: (text: string) => posted.push(text),
    close: jest.fn(),
  }
  const data = { type: 'tandrelix.cabinet.ui.attach', v: 1, url: source.url }
  // Sends a valid offer except for the given changes, so each refused offer below differs in one
  // respect.
  const offer = (changes: object) =>
    listeners.get('message')?.({
      source: parent,
      origin: 'https://app.example',
      data,
      ports: [port],
      ...changes,
    } as never)
  offer({ source: {} })
  offer({ origin: 'https://evil.example' })
  offer({ data: { ...data, more: 1 } })
  offer({ data: { ...data, url: 'https://lab.example/' } })
  offer({ ports: [port, port] })
  expect(posted).toEqual([])
  offer({})
  // A second valid offer gets no answer: `attached` is expected only once.
  offer({})
  port.onmessage?.({ data: init })
  expect(told()).toEqual(['tandrelix.cabinet.ui.attached', 'quality_state'])
  // Leaving the page has to close the port.
  listeners.get('pagehide')?.({} as never)
  expect(port.close).toHaveBeenCalled()
})
