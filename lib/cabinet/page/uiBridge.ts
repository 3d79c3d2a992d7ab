/*
 * Exchanges small JSON messages about graphics quality between the designer page and the app or
 * page that shows it. Both transports feed the same `receive`. The first `init` supplies the
 * nonce, so nothing but the attach reply is sent before it, and later messages must repeat that
 * nonce. From then on, `emitState` reports the host's state when its encoded text has changed,
 * until `dispose` ends the exchange.
 */
import { isRecord } from '@/lib/cabinet/model/ownKeys'
import { isSameDocument } from '@/lib/cabinet/page/addresses'
import {
  CABINET_UI_ATTACH,
  CABINET_UI_ATTACHED,
  CABINET_UI_RECEIVER,
  encodeCabinetUiMessage,
  parseCabinetUiMessage,
  UI_MESSAGE_MAX_CHARS,
  type CabinetUiMessage,
  type QualityState,
} from '@/lib/cabinet/page/uiChannel'

interface CabinetUiBridgeHost {
  /** Called once, after the app's first `init` message. */
  onCapabilities: (diagnostics: boolean) => void
  getState: () => QualityState
  isPhotoMode: () => boolean
  onOpenQuality: () => void
}

export type PageWindow = Window & {
  ReactNativeWebView?: { postMessage: (text: string) => void }
  [CABINET_UI_RECEIVER]?: (text: string) => void
}

/**
 * The designer page's end of the quality channel. In the app's web view, it talks to the app. In an
 * iframe, it uses the message port that the parent page offers.
 */
export function createCabinetUiBridge(
  host: CabinetUiBridgeHost,
  parentOrigin: string,
  page: PageWindow = window,
) {
  // Stays undefined in an iframe, even if the web view object exists there, so a frame talks only
  // through its port.
  const app = page === page.top ? page.ReactNativeWebView : undefined
  let nonce: string | undefined
  let diagnostics = false
  let lastState = ''
  let port: MessagePort | undefined
  let attached = false

  // Longer text is dropped here because `parseCabinetUiMessage` refuses it at the same limit.
  const post = (text: string) => {
    if (text.length <= UI_MESSAGE_MAX_CHARS) (app ?? port)?.postMessage(text)
  }
  const send = (message: CabinetUiMessage) => {
    if (nonce !== undefined) post(encodeCabinetUiMessage(nonce, message))
  }
  const emitState = () => {
    if (nonce === undefined) return
    const text = encodeCabinetUiMessage(nonce, { type: 'quality_state', ...host.getState() })
    if (text === lastState) return
    lastState = text
    post(text)
  }
  const receive = (text: unknown) => {
    const message = parseCabinetUiMessage(text, nonce)
    if (message?.type === 'init') {
      // A later `init` gets here only with the same nonce, since the parser then compares it. It
      // doesn't announce the capabilities again.
      if (nonce === undefined) {
        nonce = message.nonce
        diagnostics = message.diagnostics
        host.onCapabilities(diagnostics)
      }
      emitState()
    } else if (message?.type === 'open_quality' && nonce !== undefined && !host.isPhotoMode()) {
      host.onOpenQuality()
    }
  }

  const attach = ({ source, origin, data, ports }: MessageEvent<unknown>) => {
    const [offered, ...more] = ports
    if (attached || source !== page.parent || origin !== parentOrigin || !offered) return
    // The offer must hold exactly `type`, `v` and `url`, and come with a single port.
    if (!isRecord(data) || Object.keys(data).length !== 3 || more.length > 0) return
    const { type, v, url } = data
    if (type !== CABINET_UI_ATTACH || v !== 1 || typeof url !== 'string') return
    if (url.length > UI_MESSAGE_MAX_CHARS || !isSameDocument(page.location.href, url)) return
    attached = true
    port = offered
    // Assigning `onmessage` also starts the port, so the page is listening before it tells the
    // parent that it is attached.
    port.onmessage = (event: MessageEvent<unknown>) => receive(event.data)
    port.postMessage(CABINET_UI_ATTACHED)
  }
  const detach = () => {
    if (!port) return
    nonce = undefined
    port.onmessage = null
    port.close()
    port = undefined
  }

  if (app) {
    page[CABINET_UI_RECEIVER] = receive
  } else if (page !== page.parent) {
    page.addEventListener('message', attach)
    page.addEventListener('pagehide', detach)
  }

  return {
    emitState,
    openDiagnostics: () => {
      if (diagnostics && !host.isPhotoMode()) send({ type: 'open_diagnostics' })
    },
    restoreQualityFocus: () => {
      if (!host.isPhotoMode() && !host.getState().panelOpen) send({ type: 'panel_closed' })
    },
    dispose: () => {
      detach()
      nonce = undefined
      // The comparison leaves a receiver in place that another bridge has installed since.
      if (page[CABINET_UI_RECEIVER] === receive) delete page[CABINET_UI_RECEIVER]
      page.removeEventListener('message', attach)
      page.removeEventListener('pagehide', detach)
    },
  }
}
