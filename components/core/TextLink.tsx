import { Pressable, Text } from 'react-native'

const ALIGNMENTS = {
  start: '-ml-2 self-start',
  center: 'self-center',
  end: '-mr-2 self-end',
} as const

interface TextLinkProps {
  label: string
  onPress: () => void
  disabled?: boolean
  /** Less prominent, for links that cancel or go back. */
  quiet?: boolean
  /** Announced as a link: it leads to another page. */
  link?: boolean
  /** With `start` and `end`, the label lines up with the edge of the parent. */
  align?: keyof typeof ALIGNMENTS
}

export function TextLink({
  label,
  onPress,
  disabled = false,
  quiet = false,
  link = false,
  align = 'center',
}: TextLinkProps) {
  return (
    <Pressable
      accessibilityRole={link ? 'link' : 'button'}
      accessibilityState={{ disabled }}
      disabled={disabled}
      onPress={onPress}
      className={`min-h-11 justify-center px-2 py-2 active:opacity-60 ${disabled ? 'opacity-40' : ''} ${ALIGNMENTS[align]}`}
    >
      <Text
        textBreakStrategy="balanced"
        className={`text-sm web:text-balance ${align === 'center' ? 'text-center' : ''} ${quiet ? 'text-muted underline' : 'font-semibold text-accent'}`}
      >
        {label}
      </Text>
    </Pressable>
  )
}
