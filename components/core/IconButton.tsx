import { Pressable, View } from 'react-native'

import { Icon, type IconName } from '@/components/core/Icon'

interface IconButtonProps {
  icon: IconName
  /** What it does, for screen readers. */
  label: string
  onPress: () => void
  /** Its colour, as a text class. */
  iconClassName?: string
  iconSize?: number
  disabled?: boolean
  /** A dot that says there is something new behind it. */
  dot?: boolean
  /** For toggles: whether it is on. */
  selected?: boolean
  className?: string
}

export function IconButton({
  icon,
  label,
  onPress,
  iconClassName = 'text-ink',
  iconSize = 24,
  disabled = false,
  dot = false,
  selected,
  className = '',
}: IconButtonProps) {
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={label}
      accessibilityState={{ disabled, selected }}
      disabled={disabled}
      onPress={onPress}
      className={`h-11 w-11 items-center justify-center rounded-full active:bg-muted/15 ${disabled ? 'opacity-40' : ''} ${className}`}
    >
      <Icon name={icon} size={iconSize} className={iconClassName} />
      {dot && (
        <View className="absolute right-2 top-2 h-2.5 w-2.5 rounded-full border-2 border-surface bg-heart" />
      )}
    </Pressable>
  )
}
