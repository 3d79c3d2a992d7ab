import { useRef, type ComponentType } from 'react'
import type { FlatListProps, NativeScrollEvent, NativeSyntheticEvent } from 'react-native'
// @ts-expect-error React Native Web has no types.
import BrowserFlatList from 'react-native-web/dist/exports/FlatList/index'

type Scroll = NativeSyntheticEvent<NativeScrollEvent>

const STILL_MS = 120
const List = BrowserFlatList as ComponentType<FlatListProps<unknown>>

/** React Native Web doesn't report the end of scrolling. Here it is assumed after a pause. */
export default function FlatList<Item>(props: FlatListProps<Item>) {
  const { onMomentumScrollEnd, onScroll, ...list } = props as FlatListProps<unknown>
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  if (!onMomentumScrollEnd) return <List {...list} onScroll={onScroll} />
  const report = (event: Scroll) => {
    onScroll?.(event)
    clearTimeout(timer.current)
    timer.current = setTimeout(() => onMomentumScrollEnd(event), STILL_MS)
  }
  return <List {...list} scrollEventThrottle={16} onScroll={report} />
}
