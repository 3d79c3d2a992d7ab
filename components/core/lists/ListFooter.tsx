import type { UseInfiniteQueryResult } from '@tanstack/react-query'
import { useTranslation } from 'react-i18next'
import { Pressable, Text, View } from 'react-native'

import { Button } from '@/components/core/Button'
import { Spinner } from '@/components/core/Spinner'
import { fetchNextPageOnce, listEnd, retryList } from '@/lib/core/lists/pagedList'

interface ListFooterProps {
  query: UseInfiniteQueryResult
  /** What to tap after a page failed. */
  retryMore: string
  /** For lists that go on when asked, not by themselves. */
  hasButton?: boolean
}

/** Below the last row: the next page on its way, or what became of it. */
export function ListFooter({ query, retryMore, hasButton = false }: ListFooterProps) {
  const { t } = useTranslation()
  const end = listEnd(query)
  if (end === 'loading') {
    return (
      <View className="py-6">
        <Spinner />
      </View>
    )
  }
  if (end === 'failed' && query.hasNextPage) {
    return <RetryLine text={retryMore} onPress={() => retryList(query)} />
  }
  if (end !== 'more' || !hasButton) return null
  return (
    <View className="items-center py-4">
      <Button
        variant="secondary"
        size="sm"
        label={t('action.loadMore')}
        onPress={() => fetchNextPageOnce(query)}
      />
    </View>
  )
}

/** A failure beside what stands, and the way to try again. */
export const RetryLine = ({ text, onPress }: { text: string; onPress: () => void }) => (
  <Pressable
    accessibilityRole="button"
    accessibilityLiveRegion="polite"
    onPress={onPress}
    className="min-h-14 items-center justify-center px-4 active:opacity-60"
  >
    <Text className="text-center text-sm font-semibold text-accent">{text}</Text>
  </Pressable>
)
