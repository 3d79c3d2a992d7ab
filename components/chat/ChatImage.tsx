import { Image } from 'expo-image'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { Text, View } from 'react-native'

import { LongPressable } from '@/components/core/LongPressable'
import { FullscreenImageViewer } from '@/components/core/media/FullscreenImageViewer'
import { Spinner } from '@/components/core/Spinner'
import { useChatPhoto } from '@/lib/chat/chatPhotos'
import { photoBox } from '@/lib/core/images/crop'

interface StoredChatPhoto {
  image_path: string | null
  image_w: number | null
  image_h: number | null
}

interface ChatImageProps {
  message: StoredChatPhoto
  onLongPress: () => void
}

/** The photo of a message. A tap opens it in full screen. */
export function ChatImage({ message, onLongPress }: ChatImageProps) {
  const { t } = useTranslation('chat')
  const path = message.image_path ?? ''
  const { source, isFailed, retry } = useChatPhoto(path)
  const [isOpen, setOpen] = useState(false)
  return (
    <>
      <LongPressable
        accessibilityRole="imagebutton"
        accessibilityLabel={t('room.quote.image')}
        onPress={() => source && setOpen(true)}
        onLongPress={onLongPress}
        longPressLabel={t('room.menu.open')}
        style={photoBox(message, 200, 280)}
        className="items-center justify-center overflow-hidden rounded-2xl border border-line bg-surface active:opacity-80"
      >
        {source ? (
          <Image source={source} contentFit="cover" transition={100} style={FILL} />
        ) : isFailed ? (
          <Text
            accessibilityRole="button"
            onPress={retry}
            className="p-3 text-center text-xs text-accent underline"
          >
            {t('image.loadRetry')}
          </Text>
        ) : (
          <Spinner />
        )}
      </LongPressable>
      <FullscreenImageViewer
        images={[{ storage_path: path, width: message.image_w, height: message.image_h }]}
        bucket="chat-images"
        resolveSource={() => source}
        initialIndex={isOpen ? 0 : null}
        onClose={() => setOpen(false)}
      />
    </>
  )
}

/** The photo of a message in the notebook. It isn't pressable, since the card around it is. */
export function PinnedImage({ message }: Pick<ChatImageProps, 'message'>) {
  const { t } = useTranslation('chat')
  const { source, isFailed } = useChatPhoto(message.image_path ?? '')
  return (
    <View
      style={photoBox(message, 140, 180)}
      className="items-center justify-center overflow-hidden rounded-xl border border-line"
    >
      {source ? (
        <Image
          source={source}
          // In the list, another message's photo must not show while this one loads.
          recyclingKey={message.image_path}
          contentFit="cover"
          transition={100}
          style={FILL}
        />
      ) : isFailed ? (
        <Text className="p-2 text-center text-xs text-muted">{t('pins.imageLoadFailed')}</Text>
      ) : (
        <Spinner />
      )}
    </View>
  )
}

const FILL = { width: '100%', height: '100%' } as const
