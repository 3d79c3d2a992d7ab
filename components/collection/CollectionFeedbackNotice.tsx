import { useMutation } from '@tanstack/react-query'
import { useNavigation } from 'expo-router'
import { useTranslation } from 'react-i18next'
import { Alert, Linking, Text, View } from 'react-native'

import { Button } from '@/components/core/Button'
import { Card } from '@/components/core/Card'
import { Icon } from '@/components/core/Icon'
import { TextLink } from '@/components/core/TextLink'
import { isBlocked, openOfficialDm } from '@/lib/chat/directMessages'
import { SUPPORT_EMAIL } from '@/lib/core/addresses'
import { useGuardedPush } from '@/lib/core/screens/guardedPush'
import { userMessageWithRule } from '@/lib/core/texts/errors'

// Not translated: the support team reads these texts.
const COLLECTION_FEEDBACK_SUBJECT = '雲櫃手記 收藏櫃建議'
const COLLECTION_FEEDBACK_BODY = '我遇到的問題／希望增加的功能：\r\n'

const collectionFeedbackMailto = () =>
  `mailto:${SUPPORT_EMAIL}?subject=${encodeURIComponent(COLLECTION_FEEDBACK_SUBJECT)}&body=${encodeURIComponent(COLLECTION_FEEDBACK_BODY)}`

/** Asks members for feedback on the collection. */
export function CollectionFeedbackNotice() {
  const { t } = useTranslation('collection', { keyPrefix: 'feedback' })
  const push = useGuardedPush()
  const navigation = useNavigation()
  const email = SUPPORT_EMAIL
  const { mutate: writeToUs, isPending } = useMutation({
    mutationFn: openOfficialDm,
    onSuccess: (id) => {
      if (navigation.isFocused()) push({ pathname: '/messages/[id]', params: { id } })
    },
    onError: (error) => {
      const reason = isBlocked(error) ? t('blockedByOfficial') : userMessageWithRule(error)
      Alert.alert(t('dmFailedTitle'), t('dmFailedBody', { reason, email }))
    },
  })
  const writeMail = () =>
    Linking.openURL(collectionFeedbackMailto()).catch(() =>
      Alert.alert(t('mailFailedTitle'), t('mailFailedBody', { email })),
    )
  return (
    <Card className="gap-3 p-4">
      <View className="flex-row items-center gap-3">
        <Icon name="chatbubble-ellipses-outline" size={18} className="text-accent" />
        <Text accessibilityRole="header" className="min-w-0 flex-1 text-sm font-semibold text-ink">
          {t('title')}
        </Text>
      </View>
      <Text className="text-sm text-ink">{t('body')}</Text>
      <View className="flex-row flex-wrap items-center gap-x-4 gap-y-1">
        <Button
          size="sm"
          variant="secondary"
          label={isPending ? t('opening') : t('giveFeedback')}
          loading={isPending}
          onPress={() => writeToUs()}
        />
        <TextLink label={t('viaMail')} onPress={() => void writeMail()} />
      </View>
      <Text selectable className="text-xs text-muted">
        {t('hint', { email })}
      </Text>
      <Text className="border-t border-line pt-3 text-xs text-muted">{t('privacy')}</Text>
    </Card>
  )
}
