import { Text } from 'react-native'

import { useLiveText } from '@/lib/core/liveText'
import { DEAL_STATUS_PILL, dealStatusLabel } from '@/lib/market/deals'

/** Where a deal stands. */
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
