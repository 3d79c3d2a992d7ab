import { Pressable, Text } from 'react-native'

import { Icon } from '@/components/core/Icon'
import { tapOnce } from '@/lib/core/screens/tapOnce'

interface FilterChipProps {
  label: string
  /** The filter is set: a press takes it away. */
  isSet: boolean
  /** Its colour while it is set, if not the accent. */
  color?: string
  accessibilityLabel?: string
  /** Whether what the chip opens is open. */
  expanded?: boolean
  onPress: () => void
}

/** Dashed while there is nothing to filter by, filled and with a close mark once there is. */
export function FilterChip({
  label,
  isSet,
  color,
  accessibilityLabel,
  expanded,
  onPress,
}: FilterChipProps) {
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={accessibilityLabel ?? label}
      accessibilityState={{ expanded }}
      hitSlop={4}
      onPress={() => tapOnce(onPress)}
      style={isSet && color ? { backgroundColor: color, borderColor: color } : undefined}
      className={`min-h-9 flex-row items-center gap-1.5 rounded-full border px-3.5 py-1.5 active:opacity-70 ${isSet ? 'border-accent bg-accent' : 'border-dashed border-muted/60'}`}
    >
      <Text className={`text-sm font-semibold ${isSet ? 'text-white' : 'text-muted'}`}>
        {label}
      </Text>
      {isSet && <Icon name="close" size={14} className="text-white" />}
    </Pressable>
  )
}
