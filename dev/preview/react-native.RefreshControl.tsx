import { useEffect, useEffectEvent, useRef } from 'react'
import { ActivityIndicator, View, type RefreshControlProps } from 'react-native'

/** How far a pull must go to refresh, in pixels. */
const PULL = 70

/** Refreshes a list that is pulled down while it is scrolled to the top. */
export default function RefreshControl(props: RefreshControlProps) {
  const { refreshing, onRefresh, progressViewOffset = 0, colors, style, children } = props
  const frame = useRef<View>(null)
  const refresh = useEffectEvent(() => !refreshing && onRefresh?.())

  useEffect(() => {
    const element = frame.current as unknown as HTMLElement
    let startY: number | undefined
    const isAtTop = () => (element.firstElementChild?.scrollTop ?? 0) <= 0
    const begin = (event: TouchEvent) => {
      startY = isAtTop() ? event.touches[0]?.clientY : undefined
    }
    const end = (event: TouchEvent) => {
      const endY = event.changedTouches[0]?.clientY ?? 0
      if (startY !== undefined && isAtTop() && endY - startY > PULL) refresh()
    }
    element.addEventListener('touchstart', begin, { passive: true })
    element.addEventListener('touchend', end, { passive: true })
    return () => {
      element.removeEventListener('touchstart', begin)
      element.removeEventListener('touchend', end)
    }
  }, [])

  return (
    <View ref={frame} style={style}>
      {children}
      {refreshing && (
        <View style={{ position: 'absolute', top: progressViewOffset + 16, alignSelf: 'center' }}>
          <ActivityIndicator color={colors?.[0]} />
        </View>
      )}
    </View>
  )
}
