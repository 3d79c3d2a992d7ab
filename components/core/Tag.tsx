import { Text, View } from 'react-native'

const LOOKS = {
  accent: { box: 'bg-accent/10', text: 'text-accent' },
  /** For what was completed successfully. */
  done: { box: 'bg-accent2/20', text: 'text-ink' },
  neutral: { box: 'bg-line', text: 'text-muted' },
} as const

interface TagProps {
  label: string
  look?: keyof typeof LOOKS
  numberOfLines?: number
}

/** A short label on a row or a card. It can't be pressed. */
export function Tag({ label, look = 'accent', numberOfLines }: TagProps) {
  const { box, text } = LOOKS[look]
  return (
    <View className={`shrink-0 self-center rounded-full px-2 py-0.5 ${box}`}>
      <Text numberOfLines={numberOfLines} className={`text-2xs font-semibold ${text}`}>
        {label}
      </Text>
    </View>
  )
}
