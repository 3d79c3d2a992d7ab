import { useTranslation } from 'react-i18next'
import { Modal, ScrollView, Text, useWindowDimensions, View } from 'react-native'
import { GestureHandlerRootView } from 'react-native-gesture-handler'

import { AnnouncementImage } from '@/components/account/AnnouncementImage'
import { Button } from '@/components/core/Button'
import { useAnnouncementLink, type AnnouncementRecord } from '@/lib/account/announcements'
import { stamp } from '@/lib/core/clock'

interface AnnouncementPopupProps {
  announcement: AnnouncementRecord
  onClose: () => void
}

export function AnnouncementPopup({ announcement, onClose }: AnnouncementPopupProps) {
  const { t } = useTranslation('announcement')
  const { height } = useWindowDimensions()
  const openLink = useAnnouncementLink(announcement, 'popup')
  const { title, body, image_url: picture, created_at: createdAt } = announcement
  return (
    <Modal
      transparent
      statusBarTranslucent
      navigationBarTranslucent
      animationType="fade"
      onRequestClose={onClose}
    >
      <GestureHandlerRootView style={{ flex: 1 }}>
        <View className="flex-1 items-center justify-center bg-scrim p-6">
          <View
            accessibilityViewIsModal
            className="w-full overflow-hidden rounded-3xl bg-surface"
            style={{ maxWidth: 480, maxHeight: height * 0.8 }}
          >
            {picture && <AnnouncementImage key={picture} url={picture} label={title} />}
            <View className="flex-row gap-3 px-5 pt-5">
              <Text className="text-2xl">📢</Text>
              <View className="min-w-0 flex-1">
                <Text accessibilityRole="header" className="text-lg font-bold text-ink">
                  {title}
                </Text>
                <Text className="text-xs text-muted">{stamp(createdAt, 'YYYY/MM/DD HH:mm')}</Text>
              </View>
            </View>
            <ScrollView className="shrink grow-0" contentContainerClassName="px-5 py-4">
              <Text className="text-base text-ink">{body}</Text>
            </ScrollView>
            <View className="flex-row gap-3 border-t border-line p-4">
              {openLink ? (
                <>
                  <Button
                    variant="secondary"
                    label={t('close')}
                    onPress={onClose}
                    className="flex-1"
                  />
                  <Button
                    label={t('view')}
                    onPress={() => {
                      onClose()
                      openLink()
                    }}
                    className="flex-1"
                  />
                </>
              ) : (
                <Button label={t('gotIt')} onPress={onClose} className="flex-1" />
              )}
            </View>
          </View>
        </View>
      </GestureHandlerRootView>
    </Modal>
  )
}
