import type { PropsWithChildren, ReactNode, Ref } from 'react'
import { ScrollView, View } from 'react-native'

import { AboveKeyboard } from '@/components/core/AboveKeyboard'
import { PullToRefresh } from '@/components/core/lists/PullToRefresh'
import { PageNotice, type Notice } from '@/components/core/PageNotice'
import { ScreenHeader } from '@/components/core/ScreenHeader'
import { Spinner } from '@/components/core/Spinner'
import { useKeyboardVisible } from '@/lib/core/screens/keyboardVisible'
import { useInsets } from '@/lib/core/theme'

interface PageProps extends PropsWithChildren {
  title: string
  /** In the header: at most two `IconButton`s. */
  right?: ReactNode
  /** Stays at the bottom, above the keyboard: the page's main buttons, a field. */
  bar?: ReactNode
  /** Replaces the content with a spinner or a notice. */
  state?: 'loading' | Notice | false | null
  /** Called on pull-to-refresh. */
  onRefresh?: () => Promise<unknown>
  /** For content that scrolls by itself, such as a list. */
  noScroll?: boolean
  /** Padding of the content, and the gap between its groups. */
  className?: string
  ref?: Ref<ScrollView>
}

/** A screen with a header, whose content scrolls and keeps clear of keyboard and bar. */
export function Page({
  title,
  right,
  bar,
  state,
  onRefresh,
  noScroll = false,
  className = 'gap-5 p-4',
  ref,
  children,
}: PageProps) {
  const { bottom } = useInsets()
  const keyboardVisible = useKeyboardVisible()
  const inset = keyboardVisible ? 0 : bottom
  return (
    <AboveKeyboard>
      <View className="flex-1 bg-paper">
        <ScreenHeader title={title} right={right} />
        {state === 'loading' ? (
          <Spinner fill />
        ) : state ? (
          <PageNotice {...state} />
        ) : (
          <>
            {noScroll ? (
              <View className="min-h-0 flex-1">{children}</View>
            ) : (
              <ScrollView
                ref={ref}
                className="flex-1"
                keyboardDismissMode="on-drag"
                keyboardShouldPersistTaps="handled"
                refreshControl={onRefresh && <PullToRefresh onRefresh={onRefresh} />}
              >
                <View className={className}>{children}</View>
                <View style={{ height: bar ? 8 : inset + 16 }} />
              </ScrollView>
            )}
            {bar && (
              <View
                className="shrink border-t border-line bg-surface px-4 pt-3"
                style={{ paddingBottom: inset + 12 }}
              >
                {bar}
              </View>
            )}
          </>
        )}
      </View>
    </AboveKeyboard>
  )
}
