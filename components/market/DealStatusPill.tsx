import { Text } from 'react-native'

import { useLiveText } from '@/lib/core/texts/liveText'
import { dealStatusLabel } from '@/lib/market/deals'

/** The colour gets stronger as a deal advances, and turns grey when it is cancelled. */
const DEAL_STATUS_PILL: Record<string, { pill: string; text: string }> = {
  inquiry: { pill: 'bg-accent/10', text: 'text-accent' },
  agreed: { pill: 'bg-accent/20', text: 'text-accent' },
  completed: { pill: 'bg-accent', text: 'text-white' },
  cancelled: { pill: 'bg-line', text: 'text-muted' },
}

export function DealStatusPill({ status }: { status: string }) {
  const labelOf = useLiveText(dealStatusLabel)
  const look = DEAL_STATUS_PILL[status]
  if (!look) return null
  return (
    <Text
      className={`shrink-0 self-center overflow-hidden rounded-full px-2 py-0.5 text-2xs font-semibold ${look.pill} ${look.text}`}
    >
      {labelOf(status)}
    </Text>
  )
}
