import { Pressable, Text, View } from 'react-native'

interface HashChipProps {
  text: string
  /** What a press does, for screen readers. */
  label: string
  /** Without it the chip is plain text. */
  onPress?: () => void
  /** For what the author made up, next to the app's own categories. */
  quiet?: boolean
}

/** A small pill below a post that leads to more of its kind. */
export function HashChip({ text, label, onPress, quiet = false }: HashChipProps) {
  const box = `max-w-full rounded-full border px-2.5 py-0.5 ${
    quiet ? 'border-muted/50' : 'border-accent/45 bg-accent/[0.18]'
  }`
  const content = (
    <Text
      numberOfLines={1}
      className={`text-xs ${quiet ? 'font-medium text-muted' : 'font-bold text-accent'}`}
    >
      {text}
    </Text>
  )
  if (!onPress) return <View className={box}>{content}</View>
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={label}
      hitSlop={6}
      onPress={onPress}
      className={`${box} active:opacity-60`}
    >
      {content}
    </Pressable>
  )
}
