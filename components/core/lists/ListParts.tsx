import { useTranslation } from 'react-i18next'
import { Pressable, Text, View } from 'react-native'

import { Button } from '@/components/core/Button'
import { EmptyState } from '@/components/core/EmptyState'
import { Spinner } from '@/components/core/Spinner'

export const CardSeparator = () => <View className="h-px bg-accent" />

interface NextPage {
  isFetchingNextPage: boolean
  isFetchNextPageError: boolean
  fetchNextPage: () => unknown
}

/** Below the last card: the next page on its way, or what became of it. */
export function FeedFooter({ source }: { source: NextPage }) {
  const { t } = useTranslation('feed')
  if (source.isFetchingNextPage) {
    return (
      <View className="py-6">
        <Spinner />
      </View>
    )
  }
  if (!source.isFetchNextPageError) return null
  return (
    <Pressable
      accessibilityRole="button"
      onPress={() => source.fetchNextPage()}
      className="min-h-14 items-center justify-center px-4 active:opacity-60"
    >
      <Text className="text-sm font-semibold text-accent">{t('loadMoreFailed')}</Text>
    </Pressable>
  )
}

export function FeedFailed() {
  const { t } = useTranslation('feed')
  return <EmptyState emoji="⚠️" title={t('loadFailed.title')} hint={t('loadFailed.hint')} />
}

export function FeedEmpty() {
  const { t } = useTranslation('feed')
  return <EmptyState title={t('empty.title')} hint={t('empty.hint')} />
}

/** For a list whose pages brought nothing to show so far. */
export function LoadMore({ source }: { source: NextPage }) {
  const { t } = useTranslation()
  return (
    <View className="items-center py-12">
      <Button
        variant="secondary"
        label={t('action.loadMore')}
        disabled={source.isFetchingNextPage}
        onPress={() => source.fetchNextPage()}
      />
    </View>
  )
}
