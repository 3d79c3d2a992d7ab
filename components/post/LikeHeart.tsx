import { useEffect, useState, type PropsWithChildren } from 'react'
import Animated, {
  Easing,
  useAnimatedStyle,
  useReducedMotion,
  useSharedValue,
  withSequence,
  withSpring,
  withTiming,
} from 'react-native-reanimated'

import { Icon } from '@/components/core/Icon'

interface LikeHeartProps {
  liked: boolean
  size: number
  likedColor: string
  idleColor: string
}

const pop = () =>
  withSequence(
    withTiming(1.3, { duration: 110, easing: Easing.out(Easing.quad) }),
    withSpring(1, { damping: 8, stiffness: 240, mass: 1 }),
  )
const dip = () =>
  withSequence(
    withTiming(0.85, { duration: 80 }),
    withSpring(1, { damping: 12, stiffness: 260, mass: 1 }),
  )

/** The icon of a like button. It is animated when the like changes, not when it first appears. */
export function LikeHeart({ liked, size, likedColor, idleColor }: LikeHeartProps) {
  const [likedAtFirst] = useState(liked)
  const [hasChanged, setHasChanged] = useState(false)
  if (liked !== likedAtFirst && !hasChanged) setHasChanged(true)
  const icon = (
    <Icon
      name={liked ? 'heart' : 'heart-outline'}
      size={size}
      color={liked ? likedColor : idleColor}
    />
  )
  // Few hearts in a list are ever tapped, so the animation is only set up on the first change.
  return hasChanged ? <LikeAnimation liked={liked}>{icon}</LikeAnimation> : icon
}

/** Animates its children when it is mounted and whenever the like changes. */
function LikeAnimation({ liked, children }: PropsWithChildren<{ liked: boolean }>) {
  const scale = useSharedValue(1)
  const prefersReducedMotion = useReducedMotion()
  useEffect(() => {
    if (!prefersReducedMotion) scale.set(liked ? pop() : dip())
  }, [liked, prefersReducedMotion, scale])

  const style = useAnimatedStyle(() => ({ transform: [{ scale: scale.get() }] }))
  return <Animated.View style={style}>{children}</Animated.View>
}
