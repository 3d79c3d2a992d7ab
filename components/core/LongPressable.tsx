import { Pressable, type PressableProps } from 'react-native'

interface LongPressableProps extends PressableProps {
  onLongPress?: () => void
  /** What a long press does, for screen readers. */
  longPressLabel: string
}

/** A `Pressable` whose long press is also offered to members who can't hold a finger on the screen. */
export const LongPressable = ({
  onLongPress,
  longPressLabel,
  ...pressable
}: LongPressableProps) => (
  <Pressable
    {...pressable}
    onLongPress={onLongPress}
    accessibilityActions={onLongPress && [{ name: 'longpress', label: longPressLabel }]}
    onAccessibilityAction={onLongPress}
  />
)
