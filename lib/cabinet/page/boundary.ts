import { parseRecord } from '@/lib/cabinet/model/ownKeys'
import { isSameDocument } from '@/lib/cabinet/page/addresses'
import {
  CABINET_SYNC_CHANNEL,
  isIdentifier,
  parseSyncMessage,
} from '@/lib/cabinet/page/syncMessages'

/** The version of the designer page that syncs. */
export interface CabinetSyncSource {
  url: string
  origin: string
}

/**
 * Only lets sync messages through while the trusted page is loaded, and only with the nonce of the
 * `hello` message that the app sent after that load.
 */
export class CabinetLabNativeBoundary {
  private state: 'idle' | 'loading' | 'loaded' = 'idle'
  private nonce: string | null = null
  private disposed = false

  constructor(private readonly source: CabinetSyncSource) {}

  reset() {
    this.state = 'idle'
    this.nonce = null
  }

  dispose() {
    this.reset()
    this.disposed = true
  }

  activate() {
    this.disposed = false
  }

  private trusts(address: string) {
    return !this.disposed && isSameDocument(address, this.source.url)
  }

  start(address: string) {
    this.reset()
    if (this.trusts(address)) this.state = 'loading'
  }

  /** Called when a page has loaded. Returns whether it is the trusted page. */
  finish(address: string): boolean {
    const expected = this.state === 'loading' && this.trusts(address)
    if (expected) this.state = 'loaded'
    else this.reset()
    return expected
  }

  /** Web views name the sender by its origin, older ones by its whole address. */
  acceptsSource(sender: string): boolean {
    return (
      this.state === 'loaded' &&
      !this.disposed &&
      (sender === this.source.origin || this.trusts(sender))
    )
  }

  /** Whether the app may send a message. The first `hello` after a load sets the nonce. */
  prepareSend(text: string): boolean {
    if (this.state !== 'loaded' || this.disposed) return false
    const message = parseRecord(text)
    if (!message) return false
    const { channel, v, nonce, type } = message
    if (channel !== CABINET_SYNC_CHANNEL || v !== 1 || !isIdentifier(nonce)) return false
    if (type === 'hello') {
      if (Object.keys(message).length !== 4) return false
      this.nonce ??= nonce
    }
    return nonce === this.nonce
  }

  acceptsMessage(text: string, sender: string): boolean {
    return (
      this.nonce !== null &&
      this.acceptsSource(sender) &&
      parseSyncMessage(text, this.nonce) !== null
    )
  }
}
