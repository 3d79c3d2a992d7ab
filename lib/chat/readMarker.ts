import { useEffect, useRef } from 'react'

import { refreshInboxSoon } from '@/lib/chat/inbox'
import { supabase } from '@/lib/core/supabase'

const RETRIES = 3
const RETRY_MS = 3000

/** Tells the backend how far the member has read: up to `newestId`, while `isReading`. */
export function useReadMarker(
  conversationId: string,
  uid: string | undefined,
  newestId: number,
  isReading: boolean,
): void {
  const marked = useRef(0)
  useEffect(() => {
    if (!uid || !isReading || newestId <= marked.current) return
    let timer: ReturnType<typeof setTimeout> | undefined
    let isOver = false
    async function mark(retries: number) {
      const before = marked.current
      marked.current = newestId
      const { error } = await supabase
        .from('conversation_members')
        .update({ last_read_id: newestId })
        .match({ conversation_id: conversationId, user_id: uid })
      if (!error) return refreshInboxSoon()
      if (marked.current === newestId) marked.current = before
      if (!isOver && retries > 0) timer = setTimeout(() => void mark(retries - 1), RETRY_MS)
    }
    void mark(RETRIES)
    return () => {
      isOver = true
      clearTimeout(timer)
    }
  }, [conversationId, uid, newestId, isReading])
}
