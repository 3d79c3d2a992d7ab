import { useLocalSearchParams, useRouter } from 'expo-router'
import { useEffect, useEffectEvent, useState } from 'react'

import { findMessage } from '@/lib/chat/messageList'
import type { ChatMessage } from '@/lib/chat/messages'
import { userMessage } from '@/lib/core/errors'
import { i18n } from '@/lib/core/i18n'
import { toast } from '@/lib/core/toast'

/** Whether the reader is at the newest message, and how many came since they left it. */
export function useReadingPlace(rows: readonly ChatMessage[], uid: string | undefined) {
  const newestId = rows[0]?.id ?? 0
  const [leftAt, setLeftAt] = useState<number | null>(null)
  return {
    isAtEnd: leftAt === null,
    unseen:
      leftAt === null
        ? 0
        : rows.filter(({ id, sender_id }) => id > leftAt && sender_id !== uid).length,
    setAtEnd: (isAtEnd: boolean) => setLeftAt((left) => (isAtEnd ? null : (left ?? newestId))),
  }
}

const HIGHLIGHT_MS = 1200

/** The message that the room is to go to, as its address says. */
function useJumpTarget() {
  const { jumpTo } = useLocalSearchParams<{ jumpTo?: string }>()
  const router = useRouter()
  const id = Number(jumpTo)
  return {
    target: Number.isFinite(id) && id > 0 ? id : null,
    setTarget: (next: number | null) => router.setParams({ jumpTo: next ? String(next) : '' }),
  }
}

/** Goes to a message, however far back, and marks it for a moment. */
export function useJump(
  conversationId: string,
  rows: readonly ChatMessage[],
  scrollTo: (index: number) => void,
) {
  const { target, setTarget } = useJumpTarget()
  const [highlightId, setHighlightId] = useState<number | null>(null)
  const index = rows.findIndex(({ id }) => id === target)
  const isLoaded = rows.length > 0

  const arrive = useEffectEvent(() => {
    scrollTo(index)
    setHighlightId(target)
    setTarget(null)
  })
  const giveUp = useEffectEvent((text: string, type: 'info' | 'error') => {
    toast(text, type)
    setTarget(null)
  })
  useEffect(() => {
    if (target === null || !isLoaded) return
    if (index >= 0) {
      const timer = setTimeout(arrive)
      return () => clearTimeout(timer)
    }
    let isOver = false
    findMessage(conversationId, target).then(
      (isThere) => {
        if (!isOver && !isThere) giveUp(i18n.t('chat:room.jumpNotFound'), 'info')
      },
      (error: unknown) => {
        if (!isOver) giveUp(userMessage(error), 'error')
      },
    )
    return () => {
      isOver = true
    }
  }, [conversationId, target, index, isLoaded])

  useEffect(() => {
    if (highlightId === null) return
    const timer = setTimeout(() => setHighlightId(null), HIGHLIGHT_MS)
    return () => clearTimeout(timer)
  }, [highlightId])

  return { isJumping: target !== null, jumpTo: setTarget, highlightId }
}
