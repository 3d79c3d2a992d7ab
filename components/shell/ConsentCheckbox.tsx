import type { PropsWithChildren } from 'react'
import { Pressable, Text, View } from 'react-native'

import { Icon } from '@/components/core/Icon'

interface ConsentCheckboxProps extends PropsWithChildren {
  checked: boolean
  onChange: (checked: boolean) => void
  disabled?: boolean
  /** The label of the box for screen readers, which read the text with its links separately. */
  label: string
}

export function ConsentCheckbox({
  checked,
  onChange,
  disabled = false,
  label,
  children,
}: ConsentCheckboxProps) {
  const toggle = () => onChange(!checked)
  return (
    <View className={`flex-row gap-1 ${disabled ? 'opacity-50' : ''}`}>
      <Pressable
        accessibilityRole="checkbox"
        accessibilityLabel={label}
        accessibilityState={{ checked, disabled }}
        aria-checked={checked}
        disabled={disabled}
        onPress={toggle}
        className="-ml-2.5 h-11 w-11 items-center justify-center"
      >
        <View
          className={`h-6 w-6 items-center justify-center rounded-md border-2 ${checked ? 'border-accent bg-accent' : 'border-muted'}`}
        >
          {checked && <Icon name="checkmark" size={16} className="text-white" />}
        </View>
      </Pressable>
      <Text
        onPress={disabled ? undefined : toggle}
        suppressHighlighting
        className="min-w-0 flex-1 py-3 text-sm text-ink"
      >
        {children}
      </Text>
    </View>
  )
}
