import { FlashList, type FlashListProps, type FlashListRef } from '@shopify/flash-list'
import { useEffect, useEffectEvent, type PropsWithChildren, type Ref } from 'react'
import { View } from 'react-native'
import Animated from 'react-native-reanimated'

import { Refresher } from '@/components/core/lists/Refresher'
import { useDesktopColumn, useDesktopScroll } from '@/lib/core/wideWindow'
import type { SlidingHeader } from '@/lib/core/lists/slidingHeader'

interface ListUnderHeaderProps<Item> extends FlashListProps<Item> {
  ref?: Ref<FlashListRef<Item>>
  header: Pick<SlidingHeader, 'topH' | 'onScroll'>
  refreshing: boolean
  onRefresh: () => void
}

// The wrapper forgets that the list is generic.
const AnimatedList = Animated.createAnimatedComponent(FlashList) as unknown as <Item>(
  props: FlashListProps<Item> & { ref?: Ref<FlashListRef<Item>> },
) => React.ReactElement

/** A list that begins below a sliding header and moves it. Its items are told apart by `id`. */
export function ListUnderHeader<Item extends { id: string }>({
  header: { topH, onScroll },
  refreshing,
  onRefresh,
  ...list
}: ListUnderHeaderProps<Item>) {
  const column = useDesktopColumn()
  const scrollStyle = useDesktopScroll()
  return (
    <AnimatedList
      keyExtractor={(item) => item.id}
      overrideProps={{ style: scrollStyle }}
      contentContainerStyle={{ paddingTop: topH, paddingBottom: 32, ...column }}
      // After a refresh, the post that was on top may be anywhere: the list must not go after it.
      maintainVisibleContentPosition={{ disabled: true }}
      keyboardDismissMode="on-drag"
      keyboardShouldPersistTaps="handled"
      onScroll={onScroll}
      scrollEventThrottle={16}
      refreshControl={
        <Refresher refreshing={refreshing} onRefresh={onRefresh} progressViewOffset={topH} />
      }
      {...list}
    />
  )
}

interface UnderHeaderProps extends PropsWithChildren {
  header: Pick<SlidingHeader, 'topH' | 'show'>
}

/** What stands in place of such a list. */
export function UnderHeader({ header, children }: UnderHeaderProps) {
  // The list may have left while it was scrolled down, and nothing here scrolls the header back.
  const showHeader = useEffectEvent(header.show)
  useEffect(() => showHeader(), [])
  return <View style={[{ paddingTop: header.topH }, useDesktopColumn()]}>{children}</View>
}
