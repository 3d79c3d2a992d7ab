import type { ReactNode } from 'react'
import { Text, View } from 'react-native'

import { CentredText } from '@/components/core/CentredText'

interface EmptyStateProps {
  emoji?: string
  title: string
  hint?: string
  /** Usually a button to retry or to create something. */
  action?: ReactNode
}

export function EmptyState({ emoji, title, hint, action }: EmptyStateProps) {
  return (
    <View className="items-center gap-2 px-8 py-16">
      {!!emoji && <Text className="mb-2 text-5xl text-ink">{emoji}</Text>}
      <CentredText className="text-lg font-bold text-ink">{title}</CentredText>
      {!!hint && <CentredText className="max-w-80 text-sm text-muted">{hint}</CentredText>}
      {action && <View className="mt-4">{action}</View>}
    </View>
  )
}
