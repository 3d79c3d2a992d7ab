import { useMutation } from '@tanstack/react-query'

import { readOlder } from '@/lib/chat/messageList'

/** Further pages of a conversation; a failed one waits for the reader to ask again. */
export function useOlderMessages(conversationId: string) {
  const { mutate, isPending, isError } = useMutation({
    mutationFn: () => readOlder(conversationId),
  })
  return { read: () => mutate(), isReading: isPending, isFailed: isError }
}
