import { Pressable, Text } from 'react-native'

interface TextButtonProps {
  label: string
  onPress: () => void
  disabled?: boolean
  /** Stands out from the words around it. */
  accented?: boolean
  /** Layout only. */
  className?: string
}

/** A small text button, where a `Button` would be too prominent. */
export const TextButton = ({
  label,
  onPress,
  disabled = false,
  accented = false,
  className = '',
}: TextButtonProps) => (
  <Pressable
    accessibilityRole="button"
    accessibilityState={{ disabled }}
    disabled={disabled}
    hitSlop={8}
    onPress={onPress}
    className={`py-1.5 active:opacity-60 ${disabled ? 'opacity-40' : ''} ${className}`}
  >
    <Text
      className={accented ? 'text-sm font-bold text-accent' : 'text-xs font-semibold text-muted'}
    >
      {label}
    </Text>
  </Pressable>
)
