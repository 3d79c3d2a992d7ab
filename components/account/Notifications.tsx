import { useLocalSearchParams } from 'expo-router'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { View } from 'react-native'

import { NotificationRow } from '@/components/account/NotificationRow'
import { Button } from '@/components/core/Button'
import { EmptyState } from '@/components/core/EmptyState'
import { PagedList } from '@/components/core/lists/PagedList'
import { Page } from '@/components/core/Page'
import { SegmentedControl } from '@/components/core/SegmentedControl'
import { tabFromParam, type NotificationCategory } from '@/lib/account/notificationRoutes'
import { MOST_ROWS_HELD, useMarkRead, useNotifications } from '@/lib/account/notifications'
import { useNow } from '@/lib/core/clock'
import { tapOnce } from '@/lib/core/screens/tapOnce'

const TABS = ['general', 'official'] as const

const badgeOf = (count = 0) => (count > 99 ? '99+' : count ? String(count) : undefined)

/** The member's notifications in two tabs; `OFFICIAL_NOTIFICATION_TYPES` are on the second. */
export function Notifications() {
  const { t } = useTranslation('notifications')
  const { tab: param } = useLocalSearchParams<{ tab?: string }>()
  const [tab, setTab] = useState(() => tabFromParam(param))
  const [seenParam, setSeenParam] = useState(param)
  // A tap on a push notification may ask for the other tab while this screen is open.
  if (param !== seenParam) {
    setSeenParam(param)
    if (param) setTab(tabFromParam(param))
  }
  const { counts, ...list } = useNotifications(tab)
  return (
    <Page noScroll title={t('title')}>
      <SegmentedControl
        className="mx-4 mt-3"
        options={TABS.map((value) => ({
          value,
          label: t(`tab.${value}`),
          badge: badgeOf(counts?.[value]),
        }))}
        value={tab}
        onChange={setTab}
      />
      <NotificationList key={tab} tab={tab} {...list} />
    </Page>
  )
}

interface NotificationListProps extends Omit<ReturnType<typeof useNotifications>, 'counts'> {
  tab: NotificationCategory
}

function NotificationList({ tab, query, refresh }: NotificationListProps) {
  const { t } = useTranslation('notifications')
  const now = useNow()
  const marking = useMarkRead()
  const rows = query.data ?? []
  const unread = rows.filter(({ is_read }) => !is_read).map(({ id }) => id)
  return (
    <PagedList
      query={query}
      keyOf={({ id }) => String(id)}
      renderItem={({ item }) => (
        <NotificationRow notice={item} now={now} onRead={() => marking.mutate([item.id])} />
      )}
      keepsPosition={rows.length >= MOST_ROWS_HELD}
      onRefresh={refresh}
      header={
        unread.length > 0 ? (
          <View className="items-end px-4 pt-1">
            <Button
              variant="ghost"
              size="sm"
              icon="checkmark-done"
              label={t('markAllRead', { n: unread.length })}
              disabled={marking.isPending}
              onPress={() => tapOnce(() => marking.mutate(unread))}
            />
          </View>
        ) : null
      }
      empty={<EmptyState title={t(`empty.${tab}.title`)} hint={t(`empty.${tab}.hint`)} />}
      failed={{ title: t('loadFailed.title'), hint: t('loadFailed.hint') }}
      retryMore={t('loadFailed.retryMore')}
    />
  )
}
