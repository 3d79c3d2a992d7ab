import { Image } from 'expo-image'
import { useEffect, useEffectEvent, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { Text, View } from 'react-native'
import { Gesture, GestureDetector } from 'react-native-gesture-handler'
import Animated, {
  useAnimatedStyle,
  useReducedMotion,
  useSharedValue,
  withSpring,
  withTiming,
} from 'react-native-reanimated'
import { scheduleOnRN } from 'react-native-worklets'

import { Button } from '@/components/core/Button'
import { Icon } from '@/components/core/Icon'
import type { CelebrationThumb, PostCelebration } from '@/lib/compose/celebrations'
import { useInsets } from '@/lib/core/theme'

const SHOWN_MS = 3000
/** Longer when there is something to decide. */
const SHOWN_WITH_BUTTON_MS = 6000
const ENTRANCE_MS = 400
const EXIT_MS = 220
const HIDDEN_Y = -260
const SWIPE_UP_DISTANCE = 30
const SWIPE_UP_VELOCITY = 500

interface PostCelebrationCardProps {
  celebration: PostCelebration
  onDone: () => void
  onCrossPost: () => void
}

/** Slides in at the top of the window. Closes after a few seconds, on a tap or on a swipe up. */
export function PostCelebrationCard({
  celebration,
  onDone,
  onCrossPost,
}: PostCelebrationCardProps) {
  const { t } = useTranslation('feed')
  const { top } = useInsets()
  const prefersReducedMotion = useReducedMotion()
  const { title, subtitle, thumb, crossPost } = celebration
  const y = useSharedValue(prefersReducedMotion ? 0 : HIDDEN_Y)
  const [isLeaving, setIsLeaving] = useState(false)
  const leave = () => setIsLeaving(true)
  const reportDone = useEffectEvent(onDone)

  const shownMs =
    (crossPost ? SHOWN_WITH_BUTTON_MS : SHOWN_MS) + (prefersReducedMotion ? 0 : ENTRANCE_MS)
  useEffect(() => {
    if (!isLeaving) {
      y.set(withSpring(0, { damping: 16, stiffness: 180, mass: 1 }))
      const timer = setTimeout(() => setIsLeaving(true), shownMs)
      return () => clearTimeout(timer)
    }
    if (!prefersReducedMotion) y.set(withTiming(HIDDEN_Y, { duration: EXIT_MS }))
    const timer = setTimeout(() => reportDone(), prefersReducedMotion ? 0 : EXIT_MS)
    return () => clearTimeout(timer)
  }, [isLeaving, shownMs, prefersReducedMotion, y])

  const swipe = Gesture.Pan()
    .enabled(!isLeaving)
    .activeOffsetY([-8, 8])
    .onUpdate(({ translationY }) => y.set(Math.min(0, translationY)))
    .onEnd(({ translationY, velocityY }) => {
      const isSwipeUp = translationY < -SWIPE_UP_DISTANCE || velocityY < -SWIPE_UP_VELOCITY
      if (isSwipeUp) scheduleOnRN(leave)
      else y.set(withSpring(0))
    })
  const tap = Gesture.Tap().onEnd((_event, success) => {
    if (success) scheduleOnRN(leave)
  })
  const motion = useAnimatedStyle(() => ({ transform: [{ translateY: y.get() }] }))

  return (
    <View style={{ paddingTop: top + 12 }} className="items-center px-4" pointerEvents="box-none">
      <Animated.View
        accessibilityRole="alert"
        accessibilityLiveRegion="polite"
        style={[
          { width: '100%', maxWidth: 420, boxShadow: '0 10px 30px rgba(12, 11, 24, 0.22)' },
          { borderRadius: 18 },
          motion,
        ]}
      >
        <View className="gap-3 rounded-2xl border border-line bg-surface p-4">
          <GestureDetector gesture={Gesture.Race(swipe, tap)}>
            <View className="flex-row items-center gap-3">
              <Thumbnail thumb={thumb} />
              <View className="min-w-0 flex-1 gap-0.5">
                <Text numberOfLines={2} className="text-base font-extrabold text-ink">
                  {title}
                </Text>
                {subtitle && (
                  <Text numberOfLines={3} className="text-sm text-muted">
                    {subtitle}
                  </Text>
                )}
              </View>
            </View>
          </GestureDetector>
          {crossPost && (
            <Button
              variant="secondary"
              icon="share-social-outline"
              label={t('celebrate.post.crossPost')}
              accessibilityLabel={t('celebrate.post.crossPostA11y')}
              onPress={onCrossPost}
            />
          )}
        </View>
      </Animated.View>
    </View>
  )
}

/** Shows the picked photo or, if its file has been deleted, the uploaded one. */
function Thumbnail({ thumb }: { thumb: CelebrationThumb | null }) {
  const [failures, setFailures] = useState(0)
  const uri = [thumb?.uri, thumb?.fallbackUri].filter(Boolean)[failures]
  if (uri) {
    return (
      <Image
        source={uri}
        contentFit="cover"
        onError={() => setFailures(failures + 1)}
        style={{ width: 56, height: 56, borderRadius: 12 }}
      />
    )
  }
  return (
    <View className="h-14 w-14 items-center justify-center rounded-xl bg-accent/10">
      <Icon name="checkmark-circle" size={30} className="text-accent" />
    </View>
  )
}
