import { useState, type PropsWithChildren } from 'react'
import { useTranslation } from 'react-i18next'
import { Text, View } from 'react-native'

import { Avatar } from '@/components/core/Avatar'
import { Button } from '@/components/core/Button'
import { ListRow } from '@/components/core/ListRow'
import { ListFooter, RetryLine } from '@/components/core/lists/ListFooter'
import { SheetRows } from '@/components/core/lists/SheetRows'
import { Spinner } from '@/components/core/Spinner'
import { inboxAvatarKind, inboxTitle, useInbox, type InboxEntry } from '@/lib/chat/inbox'
import { fetchNextPageOnce, listView } from '@/lib/core/lists/pagedList'
import { useLiveText } from '@/lib/core/texts/liveText'
import { useSendPost } from '@/lib/post/postShare'

interface ShareToConversationsProps extends PropsWithChildren {
  postId: string
}

/** The member's conversations, each with a button that sends the post; `children` stand below. */
export function ShareToConversations({ postId, children }: ShareToConversationsProps) {
  const { t } = useTranslation('share')
  const inbox = useInbox()
  const { mutate: send, isPending: isSending, variables: sendingTo } = useSendPost(postId)
  const [sentTo, setSentTo] = useState<readonly string[]>([])

  // Sending the post moves that conversation to the top of the inbox. Here the rows keep their
  // order, because the next tap would otherwise send the post to somebody else.
  const [order, setOrder] = useState<readonly string[]>([])
  const entries = new Map(inbox.data?.map((entry) => [entry.id, entry]))
  const added = [...entries.keys()].filter((id) => !order.includes(id))
  if (added.length > 0) setOrder([...order, ...added])
  const conversations = order.flatMap((id) => entries.get(id) ?? [])

  const sendTo = (id: string) => send(id, { onSuccess: () => setSentTo((ids) => [...ids, id]) })
  const view = listView(inbox)
  if (view === 'loading') {
    return (
      <View className="py-16">
        <Spinner />
      </View>
    )
  }
  return (
    <SheetRows onEndReached={() => fetchNextPageOnce(inbox)}>
      {conversations.map((conversation) => (
        <ConversationRow
          key={conversation.id}
          conversation={conversation}
          isSent={sentTo.includes(conversation.id)}
          isSending={isSending && sendingTo === conversation.id}
          disabled={isSending}
          onSend={() => sendTo(conversation.id)}
        />
      ))}
      <ListFooter query={inbox} />
      {view === 'failed' && <RetryLine onPress={inbox.refetch} />}
      {inbox.data?.length === 0 && (
        <Text className="px-5 py-4 text-sm text-muted">{t('empty')}</Text>
      )}
      {children}
    </SheetRows>
  )
}

interface ConversationRowProps {
  conversation: InboxEntry
  isSent: boolean
  isSending: boolean
  /** True while the post is being sent to any conversation. */
  disabled: boolean
  onSend: () => void
}

function ConversationRow({
  conversation: { id, type, title, avatarPath },
  isSent,
  isSending,
  disabled,
  onSend,
}: ConversationRowProps) {
  const { t } = useTranslation('share')
  const name = useLiveText(inboxTitle)({ type, title })
  return (
    <ListRow
      left={
        <Avatar
          size={40}
          path={avatarPath}
          kind={inboxAvatarKind(type, title)}
          name={title}
          seed={type === 'group' ? id : undefined}
        />
      }
      title={name}
      oneLine
      right={
        isSent ? (
          <Text className="px-4 text-sm font-bold text-accent">{t('sent')}</Text>
        ) : (
          <Button
            size="sm"
            label={t('send')}
            accessibilityLabel={`${t('send')}, ${name}`}
            loading={isSending}
            disabled={disabled && !isSending}
            onPress={onSend}
          />
        )
      }
    />
  )
}
