/*
 * Puts a title, marked as a header for screen readers, above a block of content, and lays out
 * items in rows that wrap.
 */
import type { PropsWithChildren } from 'react'
import { Text, View } from 'react-native'

export function Section({ title, children }: PropsWithChildren<{ title: string }>) {
  return (
    <View className="gap-4">
      <Text accessibilityRole="header" className="text-2xl text-ink font-display">
        {title}
      </Text>
      {children}
    </View>
  )
}

export function Row({ children }: PropsWithChildren) {
  return <View className="flex-row flex-wrap items-center gap-3">{children}</View>
}
