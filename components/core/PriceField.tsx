import type { ComponentProps } from 'react'
import { Text } from 'react-native'

import { TextField } from '@/components/core/TextField'

/** A field for a whole amount of money. `parsePositiveInteger` parses the typed text. */
export function PriceField(props: Omit<ComponentProps<typeof TextField>, 'right' | 'multiline'>) {
  return (
    <TextField
      keyboardType="number-pad"
      maxLength={9}
      right={<Text className="text-sm text-muted">NT$</Text>}
      {...props}
    />
  )
}
