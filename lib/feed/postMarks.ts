import type { Query } from '@tanstack/react-query'

import { queryClient } from '@/lib/core/queryClient'
import { useSessionStore } from '@/lib/core/session'

const interrupted = new Map<Query, Query['state']['fetchMeta']>()
let writesRunning = 0

/** A reply that is on its way would bring a post back as it was before the tap. */
function interruptReads(postId: string): void {
  const cache = queryClient.getQueryCache()
  for (const queryKey of [['feed'], ['post', postId]]) {
    for (const query of cache.findAll({ queryKey, fetchStatus: 'fetching' })) {
      interrupted.set(query, query.state.fetchMeta)
      void query.cancel({ revert: true })
    }
  }
}

/** Reads again what was interrupted, a following page included, once every write has landed. */
function resumeReads(): void {
  for (const [query, meta] of interrupted) {
    if (query.isActive()) query.fetch(undefined, { meta: meta ?? undefined }).catch(() => {})
  }
  interrupted.clear()
}

interface PostMark {
  /** Shows the mark in every cached copy of the post. */
  show: (postId: string, marked: boolean) => void
  write: (postId: string, memberUid: string, marked: boolean) => Promise<void>
}

/**
 * Makes the function that sets a member's own mark on posts. The cached copies change at once.
 * The writes for one post follow one another, and only the state that was tapped last is written;
 * when that fails, the post shows again what the backend holds.
 */
export function postMarkSetter({ show, write }: PostMark) {
  const running = new Map<string, { wanted: boolean; settled: Promise<void> }>()

  async function settle(mark: { wanted: boolean }, postId: string, memberUid: string | undefined) {
    let stored = !mark.wanted
    while (stored !== mark.wanted) {
      const next = mark.wanted
      try {
        if (!memberUid) throw new Error('未登入')
        await write(postId, memberUid, next)
        stored = next
      } catch (error) {
        if (mark.wanted !== next) continue
        // After a sign-out, the cache is no longer this member's.
        if (useSessionStore.getState().session?.user.id === memberUid) show(postId, stored)
        throw error
      }
    }
  }

  return (postId: string, memberUid: string | undefined, marked: boolean): Promise<void> => {
    interruptReads(postId)
    show(postId, marked)

    const key = `${memberUid}/${postId}`
    const current = running.get(key)
    if (current) {
      current.wanted = marked
      return current.settled
    }
    const mark = { wanted: marked, settled: Promise.resolve() }
    running.set(key, mark)
    writesRunning++
    mark.settled = settle(mark, postId, memberUid).finally(() => {
      running.delete(key)
      if (--writesRunning === 0) resumeReads()
    })
    return mark.settled
  }
}
