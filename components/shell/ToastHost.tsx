/*
 * Shows one message at a time as a pill above the tab bar. A toast from `subscribeToast` waits
 * until the app is in front and then becomes the host's state. The pill runs its own fades and
 * timers, and calls back when it can be removed. There is no queue: a newer toast replaces the
 * current one at once.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import { Text, View } from 'react-native'
import Animated, { useAnimatedStyle, useSharedValue, withTiming } from 'react-native-reanimated'

import { Icon } from '@/components/core/Icon'
import { whenAppIsInFront } from '@/lib/core/screens/foreground'
import { useInsets } from '@/lib/core/theme'
import { subscribeToast, type Toast } from '@/lib/core/toast'

export const TOAST_VISIBLE_MS = 2200
/**
 * Counted from the start of the fade-out, so it must be longer than FADE_OUT_MS, or the pill would
 * vanish before it has faded.
 */
export const TOAST_UNMOUNT_MS = 260
const FADE_IN_MS = 180
const FADE_OUT_MS = 220
const ABOVE_TAB_BAR = 72

const ICONS = {
  success: 'checkmark-circle',
  error: 'alert-circle',
  info: 'information-circle',
} as const

/** Shows the messages of `toast`; mounted once, by the root layout. */
export function ToastHost() {
  const [current, setCurrent] = useState<Toast>()
  useEffect(
    () => subscribeToast((toast) => void whenAppIsInFront().then(() => setCurrent(toast))),
    [],
  )
  if (!current) return null
  // Clears the state only if this toast is still the current one, so a late call can't remove its
  // successor.
  const remove = () => setCurrent((latest) => (latest === current ? undefined : latest))
  // A new key mounts a new pill, so the fade and the timers start over for each toast.
  return <ToastPill key={current.id} toast={current} onGone={remove} />
}

function ToastPill({ toast, onGone }: { toast: Toast; onGone: () => void }) {
  const { bottom } = useInsets()
  const shown = useSharedValue(0)
  // `onGone` is a new function on each render of the host. As an effect event it stays out of the
  // dependencies, and the timers aren't restarted.
  const gone = useEffectEvent(onGone)

  useEffect(() => {
    shown.set(withTiming(1, { duration: FADE_IN_MS }))
    const fading = setTimeout(
      () => shown.set(withTiming(0, { duration: FADE_OUT_MS })),
      TOAST_VISIBLE_MS,
    )
    const removing = setTimeout(() => gone(), TOAST_VISIBLE_MS + TOAST_UNMOUNT_MS)
    return () => {
      clearTimeout(fading)
      clearTimeout(removing)
    }
  }, [shown])

  // From 0 to 1, the pill rises by 16 while it appears; at 0.5 it is 8 below its place.
  const motion = useAnimatedStyle(() => ({
    opacity: shown.get(),
    transform: [{ translateY: 16 * (1 - shown.get()) }],
  }))
  return (
    <Animated.View
      style={[
        {
          position: 'absolute',
          right: 24,
          bottom: bottom + ABOVE_TAB_BAR,
          left: 24,
          alignItems: 'center',
          pointerEvents: 'none',
        },
        motion,
      ]}
    >
      <View
        accessibilityRole="alert"
        accessibilityLiveRegion="polite"
        style={{ boxShadow: '0 6px 20px rgba(12, 11, 24, 0.16)' }}
        className="max-w-column flex-row items-center gap-2 rounded-full border border-line bg-surface px-4 py-3"
      >
        <Icon
          name={ICONS[toast.type]}
          size={18}
          className={toast.type === 'error' ? 'text-heart' : 'text-accent'}
        />
        <Text numberOfLines={4} className="shrink text-sm font-bold text-ink">
          {toast.message}
        </Text>
      </View>
    </Animated.View>
  )
}
