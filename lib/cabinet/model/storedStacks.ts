import type { LayoutCabinet, LayoutPart } from '@/lib/cabinet/model/layout'
import { canHost, hostTopAt, isTopMount } from '@/lib/cabinet/model/partGeometry'

/** A part as it was read, with the id it was stored under and the id of its stored host. */
export interface StoredPart {
  part: LayoutPart
  rawId: unknown
  on: unknown
}

const carries = (host: LayoutPart, part: LayoutPart) =>
  host.surface === part.surface &&
  canHost(host.type) &&
  !isTopMount(part.type) &&
  hostTopAt(host, part.x, part.z)?.inside === true

/** Restores the stacks of stored parts, without any loops. */
export function attachStacked(cabinet: LayoutCabinet, records: readonly StoredPart[]) {
  const byId = new Map(
    records.filter(({ part, rawId }) => part.id === rawId).map((record) => [record.rawId, record]),
  )
  const state = new Map<StoredPart, 'visiting' | 'done'>()
  for (const start of records) {
    // Follows the hosts down to the lowest one, then links the parts from there upwards.
    const path: StoredPart[] = []
    let next: StoredPart | undefined = start
    while (next && !state.has(next)) {
      state.set(next, 'visiting')
      path.push(next)
      const host: StoredPart | undefined =
        typeof next.on === 'string' ? byId.get(next.on) : undefined
      next = host === next ? undefined : host
    }
    for (const record of path.reverse()) {
      const host = typeof record.on === 'string' ? byId.get(record.on) : undefined
      if (
        host &&
        host !== record &&
        state.get(host) === 'done' &&
        carries(host.part, record.part)
      ) {
        record.part.on = host.part.id
      }
      state.set(record, 'done')
    }
  }
}
