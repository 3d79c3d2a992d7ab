import type { PropsWithChildren } from 'react'
import { ScrollView, Text, View } from 'react-native'

import { AboveKeyboard } from '@/components/core/AboveKeyboard'
import { CentredText } from '@/components/core/CentredText'
import { Icon, type IconName } from '@/components/core/Icon'
import { useInsets } from '@/lib/core/theme'

/** A full-screen page of the sign-in flow, clear of the system's bars and of the keyboard. */
export function AuthPage({ children }: PropsWithChildren) {
  const { top, bottom } = useInsets()
  return (
    <View className="flex-1 bg-paper" style={{ paddingTop: top, paddingBottom: bottom }}>
      <AboveKeyboard>{children}</AboveKeyboard>
    </View>
  )
}

/** A centred form that scrolls when it doesn't fit. */
export function AuthForm({ children }: PropsWithChildren) {
  return (
    <ScrollView
      keyboardShouldPersistTaps="handled"
      keyboardDismissMode="on-drag"
      contentContainerClassName="grow items-center justify-center px-6 py-8"
    >
      <View className="w-full max-w-[440px]">{children}</View>
    </ScrollView>
  )
}

export function AuthHeading({
  icon,
  title,
  body,
}: Record<'title' | 'body', string> & { icon: IconName }) {
  return (
    <View className="items-center gap-3">
      <View className="h-16 w-16 items-center justify-center rounded-full bg-accent/10">
        <Icon name={icon} size={30} className="text-accent" />
      </View>
      <Text accessibilityRole="header" className="text-center text-2xl text-ink font-display">
        {title}
      </Text>
      <CentredText className="text-base text-muted">{body}</CentredText>
    </View>
  )
}
