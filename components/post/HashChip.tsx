import { Pressable, Text, View } from 'react-native'

interface HashChipProps {
  text: string
  /** What a press does, for screen readers. */
  label: string
  /** Without it the chip is plain text. */
  onPress?: () => void
  /** Less prominent: for the author's own hashtags and for catalog items. */
  quiet?: boolean
}

/** Extends the touch area up to the neighbouring chips. */
const HIT_SLOP = { top: 8, bottom: 8, left: 4, right: 4 }

/** A small chip below a post that leads to similar posts. */
export function HashChip({ text, label, onPress, quiet = false }: HashChipProps) {
  const box = `max-w-full rounded-full border px-2.5 py-1 ${
    quiet ? 'border-muted/50' : 'border-accent/45 bg-accent/[0.18]'
  }`
  const content = (
    <Text
      numberOfLines={1}
      className={`text-xs ${quiet ? 'font-semibold text-muted' : 'font-bold text-accent'}`}
    >
      {text}
    </Text>
  )
  if (!onPress) return <View className={box}>{content}</View>
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={label}
      hitSlop={HIT_SLOP}
      onPress={onPress}
      className={`${box} active:opacity-60`}
    >
      {content}
    </Pressable>
  )
}
