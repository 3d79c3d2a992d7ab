import { Text, View } from 'react-native'

import { Card } from '@/components/core/Card'

interface SpecRowsProps {
  /** Rows without a value are left out. */
  rows: readonly (readonly [label: string, value: string | null | undefined | false])[]
}

/** The terms of a trade. */
export function SpecRows({ rows }: SpecRowsProps) {
  const answered = rows.filter(([, value]) => value)
  if (!answered.length) return null
  return (
    <Card className="px-4 py-1">
      {answered.map(([label, value], index) => (
        <View
          key={label}
          accessible
          className={`flex-row gap-4 py-3 ${index ? 'border-t border-line' : ''}`}
        >
          <Text className="w-2/5 text-sm text-muted">{label}</Text>
          <Text className="min-w-0 flex-1 text-sm text-ink">{value}</Text>
        </View>
      ))}
    </Card>
  )
}
