import { useLocalSearchParams } from 'expo-router'
import { useTranslation } from 'react-i18next'
import { Text, View } from 'react-native'

import { AnnouncementImage } from '@/components/account/AnnouncementImage'
import { Button } from '@/components/core/Button'
import { EmptyState } from '@/components/core/EmptyState'
import { Page } from '@/components/core/Page'
import {
  useAnnouncementDetail,
  useAnnouncementLink,
  type AnnouncementRecord,
} from '@/lib/account/announcements'
import { stamp } from '@/lib/core/clock'

/** Shows one announcement in full, also after its popup was closed. */
export function AnnouncementDetail() {
  const { t } = useTranslation(['announcement', 'common'])
  const { id } = useLocalSearchParams<{ id: string }>()
  const { data, isError, isFetching, isLoading, isPaused, refetch } = useAnnouncementDetail(id)
  return (
    <Page title={t('title')} state={isLoading && 'loading'}>
      {data ? (
        <Announcement announcement={data} />
      ) : (
        <EmptyState
          emoji="📭"
          title={t('notFoundTitle')}
          hint={t('notFoundHint')}
          action={
            (isError || isPaused) && (
              <Button
                variant="secondary"
                label={t('common:action.retry')}
                loading={isFetching}
                onPress={() => void refetch()}
              />
            )
          }
        />
      )}
    </Page>
  )
}

function Announcement({ announcement }: { announcement: AnnouncementRecord }) {
  const { t } = useTranslation('announcement')
  const openLink = useAnnouncementLink(announcement, 'detail')
  const { title, body, image_url: picture, created_at: createdAt } = announcement
  return (
    <>
      {picture && <AnnouncementImage url={picture} label={title} className="rounded-2xl" />}
      <View className="gap-1">
        <Text accessibilityRole="header" className="text-2xl font-bold text-ink">
          {title}
        </Text>
        <Text className="text-sm text-muted">{stamp(createdAt, 'YYYY/MM/DD HH:mm')}</Text>
      </View>
      <Text selectable className="text-base text-ink">
        {body}
      </Text>
      {openLink && <Button size="lg" label={t('view')} onPress={openLink} />}
    </>
  )
}
