import type { ReactNode } from 'react'
import { Text, View } from 'react-native'

interface EmptyStateProps {
  emoji?: string
  title: string
  hint?: string
  /** A way out: usually a button that retries or creates. */
  action?: ReactNode
}

export function EmptyState({ emoji, title, hint, action }: EmptyStateProps) {
  return (
    <View className="items-center gap-2 px-8 py-16">
      {!!emoji && <Text className="mb-2 text-5xl text-ink">{emoji}</Text>}
      <Text className="text-center text-lg font-bold text-ink">{title}</Text>
      {!!hint && <Text className="max-w-80 text-center text-sm text-muted">{hint}</Text>}
      {action && <View className="mt-4">{action}</View>}
    </View>
  )
}
