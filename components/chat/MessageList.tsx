import { useEffect, useRef, type RefObject } from 'react'
import { useTranslation } from 'react-i18next'
import { FlatList, Pressable, Text, View } from 'react-native'

import { MessageRow, type MessageActions } from '@/components/chat/MessageRow'
import { EmptyState } from '@/components/core/EmptyState'
import { RetryLine } from '@/components/core/lists/ListFooter'
import { Spinner } from '@/components/core/Spinner'
import type { MessageList as Messages } from '@/lib/chat/messageList'
import type { ChatMessage } from '@/lib/chat/messages'
import { useOlderMessages } from '@/lib/chat/olderMessages'
import { usePinMarks } from '@/lib/chat/pins'
import { useJump, useReadingPlace } from '@/lib/chat/readingPlace'
import { useReadMarker } from '@/lib/chat/readMarker'
import type { Room } from '@/lib/chat/room'
import { useNow } from '@/lib/core/clock'
import { useWatched } from '@/lib/core/watched'

/** Closer to the newest message than this, the reader is with it. */
const NEAR_END = 80
const MOST_COUNTED = 99

interface MessageListProps {
  conversationId: string
  messages: Messages
  room: Room
  actions: Omit<MessageActions, 'onOpenQuoted'>
  listRef: RefObject<FlatList<ChatMessage> | null>
}

/** The conversation, the newest message at the bottom. What stands on the screen doesn't move. */
export function MessageList({
  conversationId,
  messages: { rows, hasMore },
  room,
  actions,
  listRef,
}: MessageListProps) {
  const { t } = useTranslation('chat')
  const now = useNow()
  const isWatched = useWatched()
  const place = useReadingPlace(rows, room.uid)
  const pinned = usePinMarks(conversationId, rows.at(-1)?.id)
  const older = useOlderMessages(conversationId)

  const secondTry = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(secondTry.current), [])
  const scrollTo = (index: number) =>
    listRef.current?.scrollToIndex({ index, viewPosition: 0.5, animated: true })
  const { isJumping, jumpTo, highlightId } = useJump(conversationId, rows, (index) => {
    if (index > 0) place.setAtEnd(false)
    scrollTo(index)
  })

  const isReading = isWatched && place.isAtEnd && !isJumping
  useReadMarker(conversationId, room.uid, rows[0]?.id ?? 0, isReading)

  if (!rows.length) return <EmptyState title={t('room.emptyTitle')} hint={t('room.emptyHint')} />
  return (
    <View className="flex-1">
      <FlatList
        ref={listRef}
        inverted
        data={rows}
        keyExtractor={({ id }) => String(id)}
        renderItem={({ item }) => (
          <MessageRow
            message={item}
            room={room}
            actions={{ ...actions, onOpenQuoted: jumpTo }}
            isPinned={!!pinned?.has(item.id)}
            isHighlighted={item.id === highlightId}
            now={now}
          />
        )}
        // At the newest end, Android would hold the old row in place and leave the new one outside.
        maintainVisibleContentPosition={place.isAtEnd ? undefined : HOLD_PLACE}
        scrollEventThrottle={100}
        onScroll={({ nativeEvent }) => place.setAtEnd(nativeEvent.contentOffset.y < NEAR_END)}
        onScrollToIndexFailed={({ index, averageItemLength }) => {
          listRef.current?.scrollToOffset({ offset: averageItemLength * index, animated: true })
          secondTry.current = setTimeout(() => scrollTo(index), 350)
        }}
        onEndReachedThreshold={0.5}
        onEndReached={() => hasMore && !older.isFailed && older.read()}
        ListFooterComponent={
          older.isFailed ? (
            <RetryLine onPress={older.read} />
          ) : older.isReading ? (
            <View className="py-4">
              <Spinner />
            </View>
          ) : null
        }
        keyboardDismissMode="on-drag"
        keyboardShouldPersistTaps="handled"
        contentContainerStyle={{ paddingVertical: 8 }}
      />
      {place.unseen > 0 && (
        <Pressable
          accessibilityRole="button"
          onPress={() => listRef.current?.scrollToOffset({ offset: 0, animated: true })}
          className="absolute bottom-2 min-h-11 justify-center self-center rounded-full bg-accent px-4 active:opacity-80"
        >
          <Text className="text-sm font-semibold text-white">
            {t('room.newMessages', {
              count: place.unseen,
              display: place.unseen > MOST_COUNTED ? `${MOST_COUNTED}+` : String(place.unseen),
            })}
          </Text>
        </Pressable>
      )}
    </View>
  )
}

const HOLD_PLACE = { minIndexForVisible: 0 } as const
