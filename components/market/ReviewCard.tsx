import { Text } from 'react-native'

import { Card } from '@/components/core/Card'

/** A rating out of five. */
export const Stars = ({ n }: { n: number }) => (
  <Text accessibilityLabel={`★ ${n}/5`} className="text-sm text-accent">
    {'★'.repeat(n) + '☆'.repeat(5 - n)}
  </Text>
)

interface ReviewCardProps {
  /** Whose review it is. */
  label: string
  rating: number
  body: string | null
}

/** One side's review of a trade. */
export const ReviewCard = ({ label, rating, body }: ReviewCardProps) => (
  <Card className="gap-1 p-4">
    <Text className="text-xs text-muted">{label}</Text>
    <Stars n={rating} />
    {!!body && <Text className="text-sm text-ink">{body}</Text>}
  </Card>
)
