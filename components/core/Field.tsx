import type { PropsWithChildren, ReactNode } from 'react'
import { Text, View } from 'react-native'

interface FieldProps extends PropsWithChildren {
  label?: string
  hint?: string | null
  /** At the end of the label's line: a link, a count. */
  right?: ReactNode
}

/** Any control of a form with its label above and its hint below, as a `TextField` has them. */
export function Field({ label, hint, right, children }: FieldProps) {
  return (
    <View className="gap-2">
      {(label || right) && (
        <View className="flex-row items-center justify-between gap-3">
          <Text className="shrink text-sm font-semibold text-ink">{label}</Text>
          {right}
        </View>
      )}
      {children}
      {!!hint && <Text className="text-xs text-muted">{hint}</Text>}
    </View>
  )
}
