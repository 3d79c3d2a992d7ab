import { Image } from 'expo-image'
import { useTranslation } from 'react-i18next'
import { Pressable, Text, View } from 'react-native'

import { Button } from '@/components/core/Button'
import { DarkModal } from '@/components/core/DarkModal'
import { useShownValue } from '@/lib/core/screens/shownValue'
import { useInsets } from '@/lib/core/theme'

interface ChatImagePreviewModalProps {
  /** The picked photo; null while there is none. */
  uri: string | null
  onSend: () => void
  onRepick: () => void
  onCancel: () => void
}

/** Shows a picked photo uncropped, and asks whether to send it. */
export function ChatImagePreviewModal({
  uri,
  onSend,
  onRepick,
  onCancel,
}: ChatImagePreviewModalProps) {
  const { t } = useTranslation(['chat', 'common'])
  const { top, right, bottom, left } = useInsets()
  const shownUri = useShownValue(uri)
  return (
    <DarkModal visible={uri !== null} transparent onRequestClose={onCancel}>
      <View
        className="flex-1 bg-black"
        style={{ paddingTop: top, paddingRight: right, paddingBottom: bottom, paddingLeft: left }}
      >
        <View className="h-11 items-center justify-center">
          <Text className="text-sm text-white">{t('preview.title')}</Text>
        </View>
        <Image source={shownUri} contentFit="contain" style={{ flex: 1 }} />
        <View className="min-h-20 flex-row items-center justify-between gap-2 px-4 py-3">
          <DarkButton label={t('common:action.cancel')} onPress={onCancel} />
          <DarkButton outlined label={t('preview.repick')} onPress={onRepick} />
          <Button label={t('preview.send')} onPress={onSend} />
        </View>
      </View>
    </DarkModal>
  )
}

/** A button for this dialog, which is always black: the usual buttons follow the colour scheme. */
const DarkButton = ({
  label,
  outlined = false,
  onPress,
}: {
  label: string
  outlined?: boolean
  onPress: () => void
}) => (
  <Pressable
    accessibilityRole="button"
    onPress={onPress}
    className={`min-h-11 shrink justify-center rounded-full px-3.5 active:opacity-60 ${outlined ? 'border border-white/60' : ''}`}
  >
    <Text className="text-center text-sm font-semibold text-white">{label}</Text>
  </Pressable>
)
