import { useRouter } from 'expo-router'
import { useTranslation } from 'react-i18next'

import { EmptyState } from '@/components/core/EmptyState'
import { UnderHeader } from '@/components/core/lists/ListUnderHeader'
import { PersonRow } from '@/components/core/PersonRow'
import { ResultList } from '@/components/feed/ResultList'
import type { SlidingHeader } from '@/lib/core/lists/slidingHeader'
import type { DiscoverResults } from '@/lib/feed/discoverQueries'

interface MemberResultsProps extends Pick<DiscoverResults, 'usersQ'> {
  header: SlidingHeader
  searchTerm: string
}

export function MemberResults({ header, searchTerm, usersQ }: MemberResultsProps) {
  const { t } = useTranslation('discover')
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
      renderItem={({ item }) => (
        <PersonRow
          id={item.id}
          profile={item}
          size={40}
          onPress={() => router.push({ pathname: '/user/[id]', params: { id: item.id } })}
        />
      )}
    />
  )
}
