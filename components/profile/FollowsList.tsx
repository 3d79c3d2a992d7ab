import { useLocalSearchParams } from 'expo-router'
import { useTranslation } from 'react-i18next'
import { Text } from 'react-native'

import { EmptyState } from '@/components/core/EmptyState'
import { PagedList } from '@/components/core/lists/PagedList'
import { Page } from '@/components/core/Page'
import { PersonRow } from '@/components/core/PersonRow'
import { useGuardedPush } from '@/lib/core/screens/guardedPush'
import { followsListKey, useFollowsList } from '@/lib/profile/follows'

/** Who follows a member, or whom the member follows. */
export function FollowsList() {
  const { id, type } = useLocalSearchParams<{ id: string; type?: string }>()
  const mode = type === 'following' ? type : 'followers'
  const { t } = useTranslation('profile')
  const push = useGuardedPush()
  const query = useFollowsList(id, mode)
  return (
    <Page noScroll title={t(`follows.title.${mode}`)}>
      <PagedList
        flush
        query={query}
        queryKey={followsListKey(id, mode)}
        empty={
          <EmptyState
            title={t(`follows.empty.${mode}Title`)}
            hint={t(`follows.empty.${mode}Hint`)}
          />
        }
        failed={{ title: t('follows.loadFailed.title'), hint: t('follows.loadFailed.hint') }}
        renderItem={({ item }) => (
          <PersonRow
            id={item.id}
            profile={item}
            onPress={() => push({ pathname: '/user/[id]', params: { id: item.id } })}
          >
            {!!item.bio && (
              <Text numberOfLines={1} className="text-xs text-muted">
                {item.bio}
              </Text>
            )}
          </PersonRow>
        )}
      />
    </Page>
  )
}
