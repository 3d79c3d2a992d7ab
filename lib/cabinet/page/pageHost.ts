import { createInjection, isSameDocument, scriptText } from '@/lib/cabinet/page/addresses'
import { CabinetLabNativeBoundary, type CabinetSyncSource } from '@/lib/cabinet/page/boundary'
import {
  parseLabMessage,
  parseNativeLabModeMessage,
  type LabMessage,
  type LabMode,
} from '@/lib/cabinet/page/labMessages'
import { CABINET_LAB_EMBED_URL, isAllowedLabNavigation } from '@/lib/cabinet/page/labPage'
import { buildLabProbeScript } from '@/lib/cabinet/page/labProbe'
import { CABINET_SYNC_RECEIVER } from '@/lib/cabinet/page/syncMessages'
import {
  CABINET_UI_RECEIVER,
  encodeCabinetUiMessage,
  parseCabinetUiMessage,
  type CabinetUiMessage,
  type QualityState,
} from '@/lib/cabinet/page/uiChannel'
import { newCabinetSyncId } from '@/lib/cabinet/sync/workspaceStore'
import { parseUrl } from '@/lib/core/parseUrl'

/** Events of the web view that reach the screen. */
export type LabViewEvent =
  | { type: 'loadStart' | 'loadEnd' | 'blockedNavigation'; url: string }
  | { type: 'loadError'; code: number; description: string; url: string }
  | { type: 'httpError'; statusCode: number; url: string }
  | { type: 'processTerminated' }
  | { type: 'renderProcessGone'; didCrash: boolean }
  | { type: 'mode'; mode: LabMode }
  | { type: 'syncMessage'; data: string }
  | { type: 'message'; message: LabMessage }
  | {
      type: 'uiMessage'
      message:
        ({ type: 'quality_state' } & QualityState) | { type: 'panel_closed' | 'open_diagnostics' }
    }
  | { type: 'uiReset' }

interface PageView {
  emit: (event: LabViewEvent) => void
  inject: (script: string) => void
  stop: () => void
}

const BLOCKED = 'Cabinet document navigation was blocked'
const UNEXPECTED = 'Unexpected cabinet document'

/**
 * Connects one web view with the app. It keeps the web view on the designer page and passes on that
 * page's messages. With a sync source, it trusts only that exact page, otherwise its whole host.
 */
export class CabinetPageHost {
  readonly url: string
  /** The page must include this token when it reports its mode or diagnostics. */
  readonly token = `lab-${Math.random().toString(36).slice(2)}${Date.now().toString(36)}`
  /** Runs after every load. */
  readonly modeScript: string
  /** Runs before the page's own scripts. */
  readonly probeScript: string | undefined
  private readonly origin: string | null
  private readonly boundary: CabinetLabNativeBoundary | undefined
  /** The quality channel to the loaded page; `ready` once the page has sent its state. */
  private link: { nonce: string; ready: boolean } | null = null
  private blocked = false
  private loaded = false
  /** The page failed to load. Only a new web view tries again. */
  private lost = false
  private view: PageView | null = null

  constructor(
    private readonly source: CabinetSyncSource | undefined,
    private readonly diagnostics: boolean,
  ) {
    this.url = source?.url ?? CABINET_LAB_EMBED_URL
    this.origin = parseUrl(this.url)?.origin ?? null
    this.boundary = source && new CabinetLabNativeBoundary(source)
    this.probeScript = diagnostics ? buildLabProbeScript(this.token) : undefined
    this.modeScript = `if(window===window.top&&location.origin===${scriptText(this.origin ?? '')})window.__cabinetModeChannel=${scriptText(this.token)};true`
  }

  /** Connects the host to a mounted web view. Returns a function that disconnects it. */
  connect(view: PageView) {
    this.view = view
    this.boundary?.activate()
    return () => {
      this.forget()
      this.boundary?.dispose()
      this.view = null
    }
  }

  private emit(event: LabViewEvent) {
    this.view?.emit(event)
  }

  private forget() {
    this.link = null
    this.loaded = false
    this.boundary?.reset()
  }

  private isTrusted(address: string) {
    return this.source ? isSameDocument(address, this.source.url) : isAllowedLabNavigation(address)
  }

  private refuse(url: string) {
    this.forget()
    this.blocked = true
    this.emit({ type: 'loadError', code: 0, description: BLOCKED, url })
  }

  mayNavigate(url: string): boolean {
    if (this.isTrusted(url)) return true
    if (this.source) this.refuse(url)
    this.emit({ type: 'blockedNavigation', url })
    return false
  }

  loadStart(url: string) {
    // After a load error, Android also reports the start of its own error page.
    if (this.lost) return
    this.forget()
    this.boundary?.start(url)
    this.blocked = this.source !== undefined && !this.isTrusted(url)
    this.emit({ type: 'loadStart', url })
  }

  loadEnd(url: string) {
    // Some web views report the end of a load twice.
    if (this.loaded && isSameDocument(url, this.url)) return
    if (this.boundary) {
      if (this.blocked) return
      if (!this.boundary.finish(url)) {
        this.emit({ type: 'loadError', code: 0, description: UNEXPECTED, url })
        return
      }
    }
    this.loaded = true
    this.emit({ type: 'loadEnd', url })
    if (this.blocked || this.link || !isSameDocument(url, this.url)) return
    this.link = { nonce: newCabinetSyncId(), ready: false }
    this.sendUi({ type: 'init', diagnostics: this.diagnostics })
  }

  /** Called when the address changes, which can also happen without a load. */
  movedTo(url: string) {
    if (this.link && !isSameDocument(url, this.url)) {
      this.link = null
      this.emit({ type: 'uiReset' })
    }
    if (!this.source || this.isTrusted(url)) return
    this.view?.stop()
    this.refuse(url)
  }

  /** The page did not load, or its process is gone. */
  failed(
    event: Extract<
      LabViewEvent,
      { type: `${string}Error` | 'processTerminated' | 'renderProcessGone' }
    >,
  ) {
    this.forget()
    if (event.type === 'loadError' || event.type === 'httpError') this.blocked = this.lost = true
    this.emit(event)
  }

  private sendUi(message: CabinetUiMessage) {
    if (!this.link) return
    const text = encodeCabinetUiMessage(this.link.nonce, message)
    this.view?.inject(createInjection(CABINET_UI_RECEIVER, text, this.url))
  }

  openQuality() {
    if (this.link?.ready) this.sendUi({ type: 'open_quality' })
  }

  /** Sends a sync message to the page. Returns false if the page isn't ready for it. */
  sendSync(text: string): boolean {
    if (!this.boundary?.prepareSend(text)) return false
    this.view?.inject(createInjection(CABINET_SYNC_RECEIVER, text, this.url))
    return true
  }

  receive(text: string, sender: string) {
    if (this.takeUiMessage(text, sender)) return
    if (this.boundary && !this.boundary.acceptsSource(sender)) return
    const mode = parseNativeLabModeMessage(text, sender, this.token, this.origin)
    if (mode) {
      this.emit({ type: 'mode', mode })
      return
    }
    if (this.boundary?.acceptsMessage(text, sender)) this.emit({ type: 'syncMessage', data: text })
    const message = this.diagnostics ? parseLabMessage(text, this.token) : null
    if (message) this.emit({ type: 'message', message })
  }

  private takeUiMessage(text: string, sender: string): boolean {
    const { link } = this
    if (!link || !(sender === this.origin || isSameDocument(sender, this.url))) return false
    const message = parseCabinetUiMessage(text, link.nonce)
    if (message?.type === 'quality_state') {
      link.ready = true
      const { type, level, real, panelOpen } = message
      this.emit({ type: 'uiMessage', message: { type, level, real, panelOpen } })
    } else if (message?.type === 'panel_closed' || message?.type === 'open_diagnostics') {
      const { type } = message
      if (link.ready && (type === 'panel_closed' || this.diagnostics)) {
        this.emit({ type: 'uiMessage', message: { type } })
      }
    } else {
      return false
    }
    return true
  }
}
