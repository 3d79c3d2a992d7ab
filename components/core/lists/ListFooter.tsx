import { useTranslation } from 'react-i18next'
import { Pressable, Text, View } from 'react-native'

import { Button } from '@/components/core/Button'
import { Spinner } from '@/components/core/Spinner'

interface ListFooterProps {
  query: {
    hasNextPage: boolean
    isFetchingNextPage: boolean
    isFetchNextPageError: boolean
    fetchNextPage: () => unknown
  }
  /** What to tap after a page failed. */
  retryMore: string
  /** For lists that go on when asked, not by themselves. */
  hasButton?: boolean
}

/** Below the last row: the next page on its way, or what became of it. */
export function ListFooter({ query, retryMore, hasButton = false }: ListFooterProps) {
  const { t } = useTranslation()
  if (query.isFetchingNextPage) {
    return (
      <View className="py-6">
        <Spinner />
      </View>
    )
  }
  if (query.isFetchNextPageError) {
    return <RetryLine text={retryMore} onPress={() => query.fetchNextPage()} />
  }
  if (!hasButton || !query.hasNextPage) return null
  return (
    <View className="items-center py-4">
      <Button
        variant="secondary"
        size="sm"
        label={t('action.loadMore')}
        onPress={() => void query.fetchNextPage()}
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
