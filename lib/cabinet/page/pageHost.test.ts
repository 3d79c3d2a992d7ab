/*
 * Tests the page host and the screen's state separately. For the host, open() replaces the web
 * view with recorders for events and scripts, and each test plays the web view's part by reporting
 * loads, failures and messages. For the screen, lists of events are folded through labViewAfter,
 * with no host involved. The mocked random id makes the host's token known in advance, so messages
 * can be encoded once for all tests.
 */
import { INITIAL_LAB_VIEW, labViewAfter, type LabViewState } from '@/lib/cabinet/page/labView'
import { CabinetPageHost, type LabViewEvent } from '@/lib/cabinet/page/pageHost'
import { encodeSyncMessage } from '@/lib/cabinet/page/syncMessages'
import { encodeCabinetUiMessage } from '@/lib/cabinet/page/uiChannel'

// labPage.ts reads the address while it is being imported, so the setting must exist by then; Jest
// moves these mock calls above the imports.
jest.mock('@/lib/core/settings', () => ({ settings: { cabinetLabUrl: 'https://lab.example/' } }))
// The id is written out again because this call is moved above the declaration of nonce. The two
// must stay equal, or the host would refuse the encoded messages.
jest.mock('expo-crypto', () => ({
  randomUUID: () => '01234567-89ab-cdef-0123-456789abcdef',
}))

const nonce = '01234567-89ab-cdef-0123-456789abcdef'
const origin = 'https://lab.example'
const url = `${origin}/cabinet-sync-v1/?embed=app&workspace=1&preview=1`
const hello = encodeSyncMessage(nonce, { type: 'hello' })
/**
 * Keeps the nonce and the rest of the encoding and swaps only the type, to play the page's answer.
 */
const ready = hello.replace('hello', 'ready')

/** Creates a connected host and records its events and scripts. */
function open({ syncs = true, diagnostics = false } = {}) {
  const host = new CabinetPageHost(syncs ? { url, origin } : undefined, diagnostics)
  const events: LabViewEvent[] = []
  const scripts: string[] = []
  host.connect({
    emit: (event) => events.push(event),
    inject: (script) => scripts.push(script),
    stop: jest.fn(),
  })
  const load = () => {
    // Uses the host's own address, because without a sync target the host chooses it itself.
    host.loadStart(host.url)
    host.loadEnd(host.url)
  }
  // Empties the list as it reads, so each check sees only the events since the previous one.
  return { host, load, scripts, types: () => events.splice(0).map(({ type }) => type) }
}

const ui = (message: Parameters<typeof encodeCabinetUiMessage>[1]) =>
  encodeCabinetUiMessage(nonce, message)
const quality = ui({ type: 'quality_state', level: 'high', real: 'on', panelOpen: false })

test('the page is greeted once, even if the end of its load is reported twice', () => {
  const { host, load, scripts, types } = open()
  load()
  host.loadEnd(url)
  expect(types()).toEqual(['loadStart', 'loadEnd'])
  // The load alone has injected this script; sendSync comes later.
  expect(scripts).toHaveLength(1)
  expect(host.sendSync(hello)).toBe(true)
  host.receive(ready, origin)
  expect(types()).toEqual(['syncMessage'])
})

test.each<[string, (host: CabinetPageHost) => void]>([
  ['tries to open another address', (host) => host.mayNavigate(`${origin}/other`)],
  ['has changed its address', (host) => host.movedTo(`${url}#top`)],
  ['was replaced by another page', (host) => host.loadStart('https://evil.example/')],
  ['has crashed', (host) => host.failed({ type: 'renderProcessGone', didCrash: true })],
])('no messages are exchanged with a page that %s', (_name, leave) => {
  const { host, load, scripts, types } = open()
  // The exchange is fully set up first: loaded, greeted, and with a quality state received. The
  // silence afterwards can then only come from leaving the page.
  load()
  host.sendSync(hello)
  host.receive(quality, origin)
  leave(host)
  types()
  // Cleared in place, since the host's inject callback pushes to this same array.
  scripts.length = 0
  host.loadEnd('https://evil.example/')
  // Both texts carry the right nonce, so even a correct token and origin no longer help once the
  // page has been left.
  for (const text of [ready, quality]) {
    host.receive(text, origin)
    host.receive(text, 'https://evil.example')
  }
  host.openQuality()
  // A loadError may be reported for the foreign page; any other event would mean that the host
  // still listens to it.
  expect(types().filter((type) => type !== 'loadError')).toEqual([])
  expect(host.sendSync(hello)).toBe(false)
  expect(scripts).toEqual([])
})

test('after a load error, the web view’s own error page doesn’t count as a load', () => {
  const { host, load, types } = open()
  // The failure comes before the load's start and end, and both of those are swallowed.
  host.failed({ type: 'loadError', code: -2, description: 'net::ERR_INTERNET_DISCONNECTED', url })
  load()
  expect(types()).toEqual(['loadError'])
})

test('without sync, the designer’s other pages are allowed', () => {
  const { host, load, types } = open({ syncs: false })
  load()
  expect(host.mayNavigate(`${origin}/help`)).toBe(true)
  expect(host.mayNavigate('https://evil.example/')).toBe(false)
  // The allowed address leaves no event; only the refused one is reported.
  expect(types()).toEqual(['loadStart', 'loadEnd', 'blockedNavigation'])
  expect(host.sendSync(hello)).toBe(false)
})

test('panel and mode messages are passed on, diagnostics only if they are enabled', () => {
  for (const diagnostics of [false, true]) {
    const { host, load, types } = open({ diagnostics })
    load()
    types()
    // Sent before any quality state, so it is dropped; the same message gets through after the
    // state below.
    host.receive(ui({ type: 'panel_closed' }), origin)
    expect(types()).toEqual([])
    // The sender may be a full address instead of a bare origin.
    host.receive(quality, url)
    host.receive(ui({ type: 'panel_closed' }), origin)
    host.receive(ui({ type: 'open_diagnostics' }), origin)
    host.receive(
      JSON.stringify({ type: 'cabinet:mode', mode: 'photo', channel: host.token }),
      origin,
    )
    host.receive(JSON.stringify({ kind: 'probe', data: {}, channel: host.token }), origin)
    // The quality state, the closed panel and the mode pass in both rounds. The request for the
    // log and the probe result pass only in the second, which makes five events instead of three.
    expect(types()).toEqual([
      'uiMessage',
      'uiMessage',
      ...(diagnostics ? ['uiMessage', 'mode', 'message'] : ['mode']),
    ])
  }
})

describe('the screen', () => {
  const screen = { isFocused: true, diagnostics: true }
  // Starts from the initial view unless given one, so a test can continue from an earlier result.
  const after = (events: LabViewEvent[], view: LabViewState = INITIAL_LAB_VIEW) =>
    events.reduce((state, event) => labViewAfter(state, event, screen), view)
  const at = { url }
  const loaded: LabViewEvent[] = [
    { type: 'loadStart', ...at },
    { type: 'loadEnd', ...at },
  ]
  const told = (panelOpen: boolean): LabViewEvent => ({
    type: 'uiMessage',
    message: { type: 'quality_state', level: 'high', real: 'on', panelOpen },
  })
  const closed: LabViewEvent = { type: 'uiMessage', message: { type: 'panel_closed' } }

  test('shows a load error until the next load, but a crash until the member reloads', () => {
    const failed: LabViewEvent = { type: 'httpError', statusCode: 500, url }
    // The second loadEnd arrives without a new loadStart, so the failure stays.
    expect(after([...loaded, failed, loaded[1]!]).status).toBe('failed')
    expect(after([failed, ...loaded]).status).toBe('ready')
    expect(after([{ type: 'processTerminated' }, ...loaded]).status).toBe('terminated')
  })

  test('leaves photo mode when the page loads again', () => {
    const photo: LabViewEvent = { type: 'mode', mode: 'photo' }
    // The page is still loading here, so the mode message is ignored.
    expect(after([photo]).mode).toBe('edit')
    expect(after([...loaded, photo]).mode).toBe('photo')
    expect(after([...loaded, photo, ...loaded]).mode).toBe('edit')
  })

  test('returns the screen reader to the quality button after the page’s panel has closed', () => {
    // The last reported state still has the panel open, so no focus is requested.
    expect(after([...loaded, told(true), closed]).returnQualityFocus).toBeUndefined()
    const back = after([...loaded, told(true), told(false), closed])
    expect(back.returnQualityFocus).toBeDefined()
    // Each closing makes a new symbol, so two in a row are told apart even though nothing else
    // differs.
    expect(after([closed], back).returnQualityFocus).not.toBe(back.returnQualityFocus)
  })

  test('opens the log once the page is ready, but only with diagnostics enabled', () => {
    const open: LabViewEvent = { type: 'uiMessage', message: { type: 'open_diagnostics' } }
    // The status is 'ready', but no quality state has arrived yet, so the request is ignored.
    expect(after([...loaded, open]).showLog).toBe(false)
    const ready = after([...loaded, told(false)])
    expect(after([open], ready).showLog).toBe(true)
    expect(labViewAfter(ready, open, { ...screen, diagnostics: false }).showLog).toBe(false)
  })
})
