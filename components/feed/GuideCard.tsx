import type { PropsWithChildren } from 'react'
import { Text, View } from 'react-native'

import { Card } from '@/components/core/Card'
import { IconButton } from '@/components/core/IconButton'
import { tapOnce } from '@/lib/core/screens/tapOnce'

interface GuideCardProps extends PropsWithChildren {
  title: string
  /** The close button, with its label for screen readers. Without it, the card can't be closed. */
  close?: { label: string; onPress: () => void }
}

/** A card with tips for new readers. Its stripe sets it apart from posts. */
export function GuideCard({ title, close, children }: GuideCardProps) {
  return (
    <Card className="mx-4 my-3">
      <View className="h-1 bg-accent" />
      <View className="min-h-12 flex-row items-start pl-4">
        <Text
          accessibilityRole="header"
          className="min-w-0 flex-1 pb-1 pr-4 pt-3 text-base font-bold text-ink"
        >
          {title}
        </Text>
        {close && (
          <IconButton
            icon="close"
            label={close.label}
            onPress={() => tapOnce(close.onPress)}
            iconSize={20}
            iconClassName="text-muted"
          />
        )}
      </View>
      {children}
    </Card>
  )
}
