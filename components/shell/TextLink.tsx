import { Pressable, Text } from 'react-native'

interface TextLinkProps {
  label: string
  onPress: () => void
  disabled?: boolean
  /** For the way out rather than the way on. */
  quiet?: boolean
  /** Announced as a link: it leads to another page. */
  link?: boolean
  className?: string
}

export function TextLink({
  label,
  onPress,
  disabled = false,
  quiet = false,
  link = false,
  className = 'self-center',
}: TextLinkProps) {
  return (
    <Pressable
      accessibilityRole={link ? 'link' : 'button'}
      accessibilityState={{ disabled }}
      disabled={disabled}
      onPress={onPress}
      className={`min-h-11 justify-center px-2 active:opacity-60 ${disabled ? 'opacity-40' : ''} ${className}`}
    >
      <Text
        className={`text-center text-sm ${quiet ? 'text-muted underline' : 'font-semibold text-accent'}`}
      >
        {label}
      </Text>
    </Pressable>
  )
}
