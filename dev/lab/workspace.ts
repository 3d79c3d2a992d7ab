import { createEmptyB1, parseB1, stringifyB1 } from '@/lib/cabinet/format/b1'
import type { B1Payload } from '@/lib/cabinet/format/payload'
import {
  CABINET_SYNC_CHANNEL,
  CABINET_SYNC_RECEIVER,
  type CabinetAppMessage,
  type PageChange,
} from '@/lib/cabinet/page/syncMessages'

import { appWindow, tellApp } from './appWindow'

interface Stored {
  room: string
  /** Id of the last change, until the app has confirmed it. */
  unconfirmed?: string
}

const LOCK_WAIT = 3_000

/** Locks the room for this window until it closes. Resolves to false if another window has it. */
const lock = (key: string) =>
  new Promise<boolean>((resolve) => {
    const options = { signal: AbortSignal.timeout(LOCK_WAIT) }
    navigator.locks
      .request(`cabinet ${key}`, options, () => {
        resolve(true)
        return new Promise(() => {})
      })
      .catch(() => resolve(false))
  })

/** Keeps the page's own copy of the member's room, and exchanges sync messages with the app. */
export class Workspace {
  private nonce: string | undefined
  private key: string | undefined
  private unconfirmed: PageChange | undefined

  /** `show` returns whether the page could draw the room. */
  constructor(private readonly show: (room: B1Payload, isEditable: boolean) => boolean) {
    Object.assign(appWindow, {
      [CABINET_SYNC_RECEIVER]: (text: string) => void this.receive(JSON.parse(text)),
    })
  }

  private send(fields: object) {
    const envelope = { channel: CABINET_SYNC_CHANNEL, v: 1, nonce: this.nonce }
    tellApp(JSON.stringify({ ...envelope, ...fields }))
  }

  /** Stores the member's change and hands it to the app. */
  change(payload: B1Payload) {
    this.unconfirmed = { changeId: crypto.randomUUID(), payload }
    this.store(payload)
    this.send({ type: 'layout_changed', ...this.unconfirmed })
  }

  private store(room: B1Payload) {
    const stored: Stored = { room: stringifyB1(room), unconfirmed: this.unconfirmed?.changeId }
    localStorage.setItem(`cabinet ${this.key}`, JSON.stringify(stored))
  }

  private stored(): { room: B1Payload; unconfirmed?: string } {
    try {
      const text = localStorage.getItem(`cabinet ${this.key}`)
      const { room, unconfirmed } = JSON.parse(text ?? '') as Stored
      return { room: parseB1(room), unconfirmed }
    } catch {
      return { room: createEmptyB1() }
    }
  }

  private async receive(message: CabinetAppMessage & { nonce: string }) {
    switch (message.type) {
      case 'hello':
        this.nonce = message.nonce
        return this.send({ type: 'ready', localWriterLocks: 'locks' in navigator })
      case 'open_workspace':
        return this.open(message)
      case 'apply_layout': {
        const isShown = this.show(message.payload, true)
        if (isShown) {
          this.unconfirmed = undefined
          this.store(message.payload)
        }
        return this.answerShown(message.requestId, isShown)
      }
      case 'preview_layout': {
        const room = message.payload ?? this.stored().room
        return this.answerShown(message.requestId, this.show(room, false))
      }
      case 'layout_received':
        if (this.unconfirmed?.changeId !== message.requestId) return
        const { payload } = this.unconfirmed
        this.unconfirmed = undefined
        return this.store(payload)
      case 'clear_workspace':
        localStorage.removeItem(`cabinet ${message.workspaceKey}`)
        return this.send({ type: 'workspace_cleared', requestId: message.requestId, ok: true })
      case 'claim_legacy':
        return this.send({ type: 'legacy_claimed', requestId: message.requestId, ok: false })
    }
  }

  private answerShown(requestId: string, ok: boolean) {
    this.send({ type: 'layout_applied', requestId, ok, ...(!ok && { reason: 'invalid_geometry' }) })
  }

  private async open({ requestId, workspaceKey }: { requestId: string; workspaceKey: string }) {
    this.key = workspaceKey
    const canLock = 'locks' in navigator
    const writable = canLock && (await lock(workspaceKey))
    const { room, unconfirmed } = this.stored()
    if (writable && unconfirmed) this.unconfirmed = { changeId: unconfirmed, payload: room }
    this.show(room, writable)
    this.send({
      type: 'workspace_opened',
      requestId,
      writable,
      legacyAvailable: false,
      ...(this.unconfirmed && { draft: this.unconfirmed }),
      ...(!canLock && { readOnlyReason: 'locks_unavailable' }),
    })
  }
}
