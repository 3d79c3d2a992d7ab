import { FlashList, type FlashListProps, type FlashListRef } from '@shopify/flash-list'
import { useEffect, useEffectEvent, type PropsWithChildren, type Ref } from 'react'
import { View } from 'react-native'
import Animated from 'react-native-reanimated'

import { OwnPull } from '@/components/core/lists/OwnPull'
import type { SlidingHeader } from '@/lib/core/lists/slidingHeader'
import { useDesktopColumn, useDesktopScroll } from '@/lib/core/screens/wideWindow'

interface ListUnderHeaderProps<Item> extends Omit<FlashListProps<Item>, 'onRefresh'> {
  ref?: Ref<FlashListRef<Item>>
  header: Pick<SlidingHeader, 'topH' | 'onScroll'>
  onRefresh: () => Promise<unknown>
}

// The wrapper forgets that the list is generic.
const AnimatedList = Animated.createAnimatedComponent(FlashList) as unknown as <Item>(
  props: FlashListProps<Item> & { ref?: Ref<FlashListRef<Item>> },
) => React.ReactElement

/**
 * A tab's list, which begins below a sliding header and moves it. `usePagedRows` gives it what it
 * shows; its items are told apart by `id`.
 */
export function ListUnderHeader<Item extends { id: string }>({
  header: { topH, onScroll },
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
      onScroll={onScroll}
      scrollEventThrottle={16}
      refreshControl={<OwnPull onRefresh={onRefresh} progressViewOffset={topH} />}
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
