import { Pressable, Text } from 'react-native'

import { Chip } from '@/components/core/Chip'
import { hexOf, labelOf } from '@/lib/core/categories/categoryStore'
import { useLiveText } from '@/lib/core/texts/liveText'

export interface CategoryChipLook {
  variant?: 'accent' | 'accentSoft' | 'color'
  /** `size`, and `checkmark` for a tick on chosen chips, only work with the variant `accent`. */
  size?: 'sm' | 'md'
  checkmark?: boolean
}

interface CategoryChipProps extends CategoryChipLook {
  code: string
  selected: boolean
  disabled: boolean
  onPress: () => void
}

export function CategoryChip({
  code,
  selected,
  disabled,
  onPress,
  variant = 'accent',
  size = 'sm',
  checkmark = false,
}: CategoryChipProps) {
  const label = useLiveText(labelOf)(code)
  if (variant !== 'color') {
    const isAccent = variant === 'accent'
    return (
      <Chip
        label={isAccent && checkmark && selected ? `✓ ${label}` : label}
        accessibilityLabel={label}
        look={isAccent ? 'solid' : 'soft'}
        size={isAccent ? size : 'sm'}
        selected={selected}
        disabled={disabled}
        onPress={onPress}
      />
    )
  }
  const color = hexOf(code)
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={label}
      accessibilityState={{ selected, disabled }}
      disabled={disabled}
      onPress={onPress}
      hitSlop={4}
      style={
        selected
          ? { backgroundColor: color, borderColor: color }
          : { backgroundColor: `${color}1A`, borderColor: `${color}73` }
      }
      className={`min-h-9 max-w-full justify-center rounded-full border px-3.5 py-1.5 active:opacity-70 ${disabled ? 'opacity-40' : ''}`}
    >
      <Text style={{ color: selected ? '#ffffff' : color }} className="text-sm font-semibold">
        {label}
      </Text>
    </Pressable>
  )
}
