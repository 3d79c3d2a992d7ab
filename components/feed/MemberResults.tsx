import { useRouter } from 'expo-router'
import { useTranslation } from 'react-i18next'

import { Avatar } from '@/components/core/Avatar'
import { EmptyState } from '@/components/core/EmptyState'
import { ListRow } from '@/components/core/ListRow'
import { UnderHeader } from '@/components/core/lists/ListUnderHeader'
import { ResultList } from '@/components/feed/ResultList'
import type { SlidingHeader } from '@/lib/core/lists/slidingHeader'
import type { DiscoverResults } from '@/lib/feed/discoverQueries'

interface MemberResultsProps extends Pick<DiscoverResults, 'usersQ'> {
  header: SlidingHeader
  searchTerm: string
}

export function MemberResults({ header, searchTerm, usersQ }: MemberResultsProps) {
  const { t } = useTranslation(['discover', 'common'])
  const router = useRouter()
  if (!searchTerm) {
    return (
      <UnderHeader header={header}>
        <EmptyState title={t('users.findTitle')} hint={t('users.findHint')} />
      </UnderHeader>
    )
  }
  return (
    <ResultList
      header={header}
      query={usersQ}
      empty={<EmptyState title={t('users.emptyTitle')} hint={t('users.emptyHint')} />}
      renderItem={({ item: { id, username, display_name, avatar_url } }) => {
        const name = display_name || username
        return (
          <ListRow
            title={name || t('common:fallbackUserName')}
            subtitle={username && `@${username}`}
            left={<Avatar path={avatar_url} size={40} name={name} seed={id} />}
            onPress={() => router.push({ pathname: '/user/[id]', params: { id } })}
          />
        )
      }}
    />
  )
}
