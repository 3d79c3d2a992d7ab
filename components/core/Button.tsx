import { Pressable, View } from 'react-native'

import { CentredText } from '@/components/core/CentredText'
import { Icon, type IconName } from '@/components/core/Icon'
import { Spinner } from '@/components/core/Spinner'
import { useThemeColors } from '@/lib/core/theme'

const VARIANTS = {
  primary: { box: 'border-accent bg-accent', text: 'text-white' },
  secondary: { box: 'border-line bg-surface', text: 'text-ink' },
  ghost: { box: 'border-transparent', text: 'text-accent' },
  danger: { box: 'border-danger bg-danger', text: 'text-white' },
  /** A destructive action that isn't the main one of its screen. */
  dangerGhost: { box: 'border-transparent', text: 'text-danger' },
} as const

const SIZES = {
  sm: { box: 'min-h-9 px-4 py-1.5', text: 'text-sm', icon: 16, slop: 4 },
  md: { box: 'min-h-11 px-5 py-2', text: 'text-base', icon: 18, slop: 0 },
  lg: { box: 'min-h-14 px-6 py-3', text: 'text-lg', icon: 20, slop: 0 },
} as const

interface ButtonProps {
  label: string
  onPress: () => void
  variant?: keyof typeof VARIANTS
  size?: keyof typeof SIZES
  icon?: IconName
  disabled?: boolean
  /** Shows a spinner and takes no presses. */
  loading?: boolean
  /** Layout only: margins, width, `flex-1`. */
  className?: string
  /** Needed when the label alone doesn't tell what the button acts on. */
  accessibilityLabel?: string
}

export function Button({
  label,
  onPress,
  variant = 'primary',
  size = 'md',
  icon,
  disabled = false,
  loading = false,
  className = '',
  accessibilityLabel,
}: ButtonProps) {
  const colors = useThemeColors()
  const look = VARIANTS[variant]
  const { box, text, icon: iconSize, slop } = SIZES[size]
  const isFilled = variant === 'primary' || variant === 'danger'
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={accessibilityLabel ?? label}
      accessibilityState={{ disabled: disabled || loading, busy: loading }}
      disabled={disabled || loading}
      onPress={onPress}
      hitSlop={slop}
      className={`flex-row items-center justify-center gap-2 rounded-full border active:opacity-70 ${look.box} ${box} ${disabled ? 'opacity-40' : ''} ${className}`}
    >
      {loading ? (
        <View style={{ width: iconSize, height: iconSize }} className="items-center justify-center">
          <Spinner color={isFilled ? '#ffffff' : colors.muted} />
        </View>
      ) : (
        icon && <Icon name={icon} size={iconSize} className={look.text} />
      )}
      <CentredText className={`shrink font-bold ${look.text} ${text}`}>{label}</CentredText>
    </Pressable>
  )
}
