import { Pressable, Text } from 'react-native'

import { Icon } from '@/components/core/Icon'
import { tapOnce } from '@/lib/core/screens/tapOnce'

interface FilterChipProps {
  label: string
  /** The filter is set, and pressing the chip clears it. */
  isSet: boolean
  /** The chip's colour while the filter is set. By default, the accent colour. */
  color?: string
  accessibilityLabel?: string
  /** Whether the options that the chip opens are visible. */
  expanded?: boolean
  onPress: () => void
}

/** A chip for one filter: dashed while it isn't set, filled and with a close icon once it is. */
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
