import { useTranslation } from 'react-i18next'
import { Text, View } from 'react-native'

import { Card } from '@/components/core/Card'
import { RetryLine } from '@/components/core/lists/ListFooter'
import { Page } from '@/components/core/Page'
import { SwitchRow } from '@/components/core/SwitchRow'
import {
  channelsOf,
  isChannelOn,
  NOTIFICATION_CATEGORIES,
  useNotificationSettings,
} from '@/lib/account/notificationSettings'

/** Switches for each category of notifications: in the app, and as push notifications. */
export function NotificationSettings() {
  const { t } = useTranslation('settings')
  const { query, change, isSaving } = useNotificationSettings()
  const { data: choices, isLoading, refetch } = query
  return (
    <Page
      title={t('notificationSettings.title')}
      state={isLoading && 'loading'}
      className="gap-3 p-4"
    >
      <Text className="text-sm text-muted">{t('notificationSettings.intro')}</Text>
      {!choices && <RetryLine onPress={refetch} />}
      {NOTIFICATION_CATEGORIES.map((category) => {
        const name = t(`notificationSettings.category.${category}.label`)
        return (
          <Card key={category} className="px-4 pb-1 pt-4">
            <View className="gap-0.5">
              <Text className="text-base font-bold text-ink">{name}</Text>
              <Text className="text-sm text-muted">
                {t(`notificationSettings.category.${category}.desc`)}
              </Text>
            </View>
            {channelsOf(category).map((channel) => {
              const label = t(
                `notificationSettings.channel.${channel === 'push' ? 'push' : 'inApp'}`,
              )
              return (
                <SwitchRow
                  key={channel}
                  label={label}
                  accessibilityLabel={`${name}, ${label}`}
                  value={isChannelOn(choices ?? {}, category, channel)}
                  // A save writes both channels of a category, so the stored values must be known.
                  disabled={!choices}
                  onChange={(value) => isSaving || change({ category, channel, value })}
                />
              )
            })}
          </Card>
        )
      })}
    </Page>
  )
}
