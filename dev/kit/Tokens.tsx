/*
 * Shows the theme's colours as named swatches and its text sizes as sample lines, each drawn from
 * a list of names and classes. The sample mixes Chinese, Latin, Japanese and digits, so each size
 * can be judged in all of them.
 */
import { Text, View } from 'react-native'

import { Section } from './Section'

/**
 * The classes are written out in full because Tailwind finds them by scanning the source text. It
 * wouldn't see one joined from `bg-` and a name.
 */
const COLORS = [
  ['accent', 'bg-accent'],
  ['accent2', 'bg-accent2'],
  ['ink', 'bg-ink'],
  ['muted', 'bg-muted'],
  ['line', 'bg-line'],
  ['paper', 'bg-paper'],
  ['surface', 'bg-surface'],
  ['heart', 'bg-heart'],
  ['tabInactive', 'bg-tabInactive'],
  ['card', 'bg-card'],
  ['success', 'bg-success'],
  ['warning', 'bg-warning'],
  ['danger', 'bg-danger'],
] as const

const SIZES = [
  ['3xl', 'text-3xl font-display'],
  ['2xl', 'text-2xl font-display'],
  ['xl', 'text-xl font-display'],
  ['lg', 'text-lg font-bold'],
  ['base', 'text-base'],
  ['sm', 'text-sm text-muted'],
  ['xs', 'text-xs text-muted'],
  ['2xs', 'text-2xs text-muted'],
] as const

export function Tokens() {
  return (
    <Section title="Colours and type">
      <View className="flex-row flex-wrap gap-3">
        {COLORS.map(([name, background]) => (
          <View key={name} className="w-20 gap-1">
            <View className={`h-14 rounded-xl border border-line ${background}`} />
            <Text className="text-xs text-muted">{name}</Text>
          </View>
        ))}
      </View>
      <View className="gap-2">
        {SIZES.map(([name, look]) => (
          <Text key={name} className={`text-ink ${look}`}>
            {name} · 雲櫃手記 Tandrelix フィギュア 1/12 NT$12,800
          </Text>
        ))}
      </View>
    </Section>
  )
}
