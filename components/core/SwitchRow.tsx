import { Pressable, Switch, Text, View } from 'react-native'

import { useThemeColors } from '@/lib/core/theme'

interface SwitchRowProps {
  label: string
  /** Read by screen readers instead of `label`. */
  accessibilityLabel?: string
  hint?: string | null
  value: boolean
  onChange: (value: boolean) => void
  disabled?: boolean
}

/** A switch with its label. The whole row can be pressed. */
export function SwitchRow({
  label,
  accessibilityLabel = label,
  hint,
  value,
  onChange,
  disabled = false,
}: SwitchRowProps) {
  const { accent, tabInactive } = useThemeColors()
  return (
    <Pressable
      accessibilityRole="switch"
      accessibilityLabel={accessibilityLabel}
      accessibilityHint={hint ?? undefined}
      aria-checked={value}
      disabled={disabled}
      onPress={() => onChange(!value)}
      className={`min-h-14 flex-row items-center gap-3 py-2 active:opacity-70 ${disabled ? 'opacity-40' : ''}`}
    >
      <View className="min-w-0 flex-1 gap-0.5">
        <Text className="text-base text-ink">{label}</Text>
        {!!hint && <Text className="text-sm text-muted">{hint}</Text>}
      </View>
      <View pointerEvents="none" aria-hidden>
        <Switch
          value={value}
          trackColor={{ true: accent, false: tabInactive }}
          thumbColor="#ffffff"
        />
      </View>
    </Pressable>
  )
}
