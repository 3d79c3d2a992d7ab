import { Pressable, Text } from 'react-native'

import { Icon, type IconName } from '@/components/core/Icon'

const LOOKS = {
  /** Chosen chips are filled. */
  solid: { on: 'border-accent bg-accent', onText: 'text-white' },
  /** Chosen chips are only tinted, which looks calmer in long rows. */
  soft: { on: 'border-accent bg-accent/10', onText: 'text-accent' },
} as const

interface ChipProps {
  label: string
  onPress: () => void
  selected?: boolean
  disabled?: boolean
  look?: keyof typeof LOOKS
  size?: 'sm' | 'md'
  icon?: IconName
  /** The label's colour while the chip isn't selected. */
  color?: string
  /** Makes the chip a radio button instead of a toggle. */
  radio?: boolean
  accessibilityLabel?: string
}

export function Chip({
  label,
  onPress,
  selected = false,
  disabled = false,
  look = 'solid',
  size = 'sm',
  icon,
  color,
  radio = false,
  accessibilityLabel,
}: ChipProps) {
  const { on, onText } = LOOKS[look]
  const text = selected ? onText : 'text-muted'
  return (
    <Pressable
      accessibilityRole={radio ? 'radio' : 'button'}
      accessibilityLabel={accessibilityLabel ?? label}
      accessibilityState={radio ? { checked: selected, disabled } : { selected, disabled }}
      disabled={disabled}
      onPress={onPress}
      hitSlop={size === 'sm' ? 4 : 0}
      className={`max-w-full flex-row items-center gap-1.5 rounded-full border active:opacity-70 ${
        size === 'sm' ? 'min-h-9 px-3.5 py-1.5' : 'min-h-11 px-4 py-2'
      } ${selected ? on : 'border-line bg-surface'} ${disabled ? 'opacity-40' : ''}`}
    >
      {icon && <Icon name={icon} size={16} className={text} />}
      <Text
        style={!selected && color ? { color } : undefined}
        className={`shrink font-semibold ${size === 'sm' ? 'text-sm' : 'text-base'} ${text}`}
      >
        {label}
      </Text>
    </Pressable>
  )
}
