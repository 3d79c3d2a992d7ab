import { createEmptyB1 } from '@/lib/cabinet/format/b1'
import type { B1Payload } from '@/lib/cabinet/format/payload'
import { isNum } from '@/lib/cabinet/model/numbers'
import type { Fields } from '@/lib/cabinet/model/ownKeys'
import type { ApplyResult } from '@/lib/cabinet/page/syncMessages'
import {
  isAccessDenied,
  isNewer,
  parseHead,
  readPayload,
  retryAfterOf,
} from '@/lib/cabinet/sync/cloudResponses'
import type { CabinetSyncPhase } from '@/lib/cabinet/sync/status'
import type { SyncedRoom } from '@/lib/cabinet/sync/syncedRoom'

const BETWEEN_READS = 5_000

/** Shows the cloud's room read-only, in a page that can't lock its storage for safe editing. */
export class CloudPreview {
  private busy = false
  /** Whether the member wants the cloud's room rather than the page's own. */
  private wanted = true
  private authorized = true
  private shown: { revision: string; phase: 'preview_cloud' | 'preview_empty' } | null = null

  constructor(private readonly room: SyncedRoom) {
    const { preview } = room.deps
    room.previewView = () => ({
      readOnlyReason: 'locks_unavailable',
      canRefreshPreview:
        preview !== undefined && this.authorized && room.phase !== 'renderer_unavailable',
    })
    room.setPhase(preview && !room.online ? 'preview_offline' : 'preview_local')
  }

  async refresh() {
    const { room, busy } = this
    const isDue = room.active && room.visible && room.online && room.now() >= room.retryDue
    if (busy || !isDue || !room.deps.preview || !this.wanted || !this.authorized) return
    if (room.phase === 'renderer_unavailable') return
    room.retryDue = room.now() + BETWEEN_READS
    await this.run(() => this.read())
  }

  /** The member asks for the cloud's room again. */
  async showCloud() {
    if (this.busy) return
    this.wanted = true
    await this.refresh()
  }

  async showLocal() {
    if (this.busy || !this.shown) return
    this.wanted = false
    await this.run(() => this.leave('preview_local'))
  }

  private async run(step: () => Promise<void>) {
    this.busy = true
    this.room.setPhase('preview_loading')
    await step()
    this.busy = false
  }

  private async read() {
    const { room, shown } = this
    try {
      const answer = await room.deps.get(shown?.revision ?? null)
      if (room.active) await this.handleResponse(answer)
    } catch (error) {
      if (isAccessDenied(error)) this.authorized = false
      else this.defer(retryAfterOf(error))
      await this.leave(this.authorized ? 'preview_offline' : 'preview_paused')
    }
  }

  private async handleResponse(answer: Fields) {
    const { status, retry_after_seconds: wait } = answer
    if (status === 'disabled') return this.leave('preview_paused')
    if (status === 'update_required') return this.leave('preview_invalid')
    if (status === 'rate_limited') {
      this.defer(wait)
      return this.leave('preview_offline')
    }
    const { room, shown } = this
    const { revision } = parseHead(answer)
    if (status === 'unchanged' && shown?.revision === revision) return room.setPhase(shown.phase)
    const isEmpty = status === 'empty'
    const payload = isEmpty ? createEmptyB1() : status === 'snapshot' && readPayload(answer)
    if (!payload || (shown && isNewer(shown.revision, revision))) {
      return this.leave('preview_invalid')
    }
    const result = await this.show(payload)
    if (!room.active) return
    if (result !== 'applied') {
      const reason = result === 'invalid_geometry' ? 'preview_invalid' : 'renderer_unavailable'
      return this.leave(reason, true)
    }
    this.shown = { revision, phase: isEmpty ? 'preview_empty' : 'preview_cloud' }
    room.setPhase(this.shown.phase)
  }

  private async show(payload: B1Payload | null): Promise<ApplyResult> {
    try {
      return (await this.room.deps.preview?.(payload)) ?? 'renderer_unavailable'
    } catch {
      return 'renderer_unavailable'
    }
  }

  /** Shows the page's own room again, if the page might be showing the cloud's. */
  private async leave(phase: CabinetSyncPhase, mayShowCloud = this.shown !== null) {
    const isRestored = !mayShowCloud || (await this.show(null)) === 'applied'
    this.shown = null
    this.room.setPhase(isRestored ? phase : 'renderer_unavailable')
  }

  private defer(seconds: unknown) {
    const { room } = this
    if (isNum(seconds)) {
      room.retryDue = Math.max(room.retryDue, room.now() + seconds * 1000)
    }
  }
}
