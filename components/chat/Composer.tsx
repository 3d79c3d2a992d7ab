import { useRef, type RefObject } from 'react'
import { useTranslation } from 'react-i18next'
import { Text, TextInput, View } from 'react-native'

import { QuotedLine } from '@/components/chat/MessageRow'
import { Button } from '@/components/core/Button'
import { Icon } from '@/components/core/Icon'
import { IconButton } from '@/components/core/IconButton'
import { LengthLimitNote } from '@/components/core/LengthLimitNote'
import { Spinner } from '@/components/core/Spinner'
import { useStoreEdit } from '@/lib/chat/messageActions'
import type { Room } from '@/lib/chat/room'
import { changeText, editEnded, replyEnded, typed, useRoomText } from '@/lib/chat/roomText'
import { sendText } from '@/lib/chat/sending'
import { reopenKeyboard } from '@/lib/core/screens/focusField'
import { useLiveText } from '@/lib/core/texts/liveText'
import { personName } from '@/lib/core/texts/people'
import { useThemeColors } from '@/lib/core/theme'

const MESSAGE_MAX = 2000
const DOUBLE_TAP_MS = 500

interface ComposerProps {
  conversationId: string
  room: Room
  inputRef: RefObject<TextInput | null>
  isSendingPhoto: boolean
  onPickPhoto: () => void
  /** Called when a message is sent, so that the list can scroll to it. */
  onSend: () => void
}

/** The message field, and above it what the member is editing or replying to. */
export function Composer({
  conversationId,
  room,
  inputRef,
  isSendingPhoto,
  onPickPhoto,
  onSend,
}: ComposerProps) {
  const { t } = useTranslation('chat')
  const { accent, muted } = useThemeColors()
  const input = useRoomText(conversationId, (text) => text.input)
  const isEditing = useRoomText(conversationId, (text) => !!text.editing)
  const onItsWay = useRoomText(conversationId, ({ outgoing }) =>
    outgoing && !outgoing.isRestored ? outgoing.text : undefined,
  )
  const isSending = onItsWay !== undefined
  const { store, isStoring } = useStoreEdit(conversationId)

  const updatedAt = useRef(0)
  const update = () => {
    updatedAt.current = Date.now()
    store()
  }
  const send = () => {
    // A double tap on "Update" must not send the draft that returns to the field after the edit.
    if (Math.abs(Date.now() - updatedAt.current) < DOUBLE_TAP_MS) return
    void sendText(conversationId)
    onSend()
  }
  return (
    <View className="gap-2">
      <EditOrReplyBar conversationId={conversationId} room={room} />
      {isSending && (
        <Text numberOfLines={1} className="text-xs text-muted">
          {`${t('room.sending')} ${onItsWay}`}
        </Text>
      )}
      <LengthLimitNote text={input} max={MESSAGE_MAX} />
      <View className="flex-row items-end gap-1">
        {isSendingPhoto ? (
          <View className="-ml-2 h-11 w-11 items-center justify-center">
            <Spinner />
          </View>
        ) : (
          <IconButton
            icon="image-outline"
            label={t('actions.sendPhoto')}
            disabled={isEditing}
            onPress={onPickPhoto}
            className="-ml-2"
          />
        )}
        <TextInput
          ref={inputRef}
          multiline
          maxLength={MESSAGE_MAX}
          accessibilityLabel={t('room.inputPlaceholder')}
          placeholder={t('room.inputPlaceholder')}
          placeholderTextColor={muted}
          selectionColor={accent}
          cursorColor={accent}
          value={input}
          onPress={reopenKeyboard}
          onChangeText={(text) => changeText(conversationId, typed(text))}
          className="max-h-24 min-h-11 min-w-0 flex-1 rounded-3xl bg-muted/10 px-4 py-2.5 text-base text-ink web:outline-none web:[field-sizing:content]"
        />
        <Button
          label={t(isEditing ? 'room.update' : 'room.send')}
          disabled={!input.trim() || (isEditing ? isStoring : isSending)}
          onPress={isEditing ? update : send}
          className="ml-1"
        />
      </View>
    </View>
  )
}

/** Says that the text is an edit or a reply; nothing for an ordinary message. */
function EditOrReplyBar({ conversationId, room }: Pick<ComposerProps, 'conversationId' | 'room'>) {
  const { t } = useTranslation(['chat', 'common'])
  const nameOf = useLiveText(personName)
  const isEditing = useRoomText(conversationId, (text) => !!text.editing)
  const replyTo = useRoomText(conversationId, (text) => text.replyTo)
  if (!isEditing && !replyTo) return null
  return (
    <View className="flex-row items-center gap-2.5">
      {replyTo ? (
        <View className="min-w-0 flex-1 border-l-2 border-accent pl-2.5">
          <Text numberOfLines={1} className="text-xs font-bold text-accent">
            {t('room.replyTo', { name: nameOf(room.senderOf(replyTo.sender_id).profile) })}
          </Text>
          <QuotedLine message={replyTo} />
        </View>
      ) : (
        <>
          <Icon name="pencil" size={16} className="text-accent" />
          <Text className="flex-1 text-sm font-semibold text-accent">{t('room.editing')}</Text>
        </>
      )}
      <IconButton
        icon="close"
        iconSize={20}
        iconClassName="text-muted"
        label={t('common:action.cancel')}
        onPress={() => changeText(conversationId, replyTo ? replyEnded(replyTo) : editEnded)}
        className="-my-1 -mr-2"
      />
    </View>
  )
}
