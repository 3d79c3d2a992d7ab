import { View } from 'react-native'

import { DiscoveryGuideCard } from '@/components/feed/DiscoveryGuideCard'
import { GettingStartedCard } from '@/components/feed/GettingStartedCard'
import { markChecklistSeen } from '@/lib/feed/discoveryGuide'
import { useWhenSeen, type HomeGuide } from '@/lib/feed/homeGuide'

interface HomeGuideSlotProps extends Pick<HomeGuide, 'slot' | 'variant' | 'headerVisible'> {
  /** Shows the posts of followed members. */
  onGoFollow: () => void
}

/** Above the first post: the checklist for new members, or a card about categories and market. */
export function HomeGuideSlot({ slot, variant, headerVisible, onGoFollow }: HomeGuideSlotProps) {
  if (slot === 'checklist') {
    return <ChecklistSlot headerVisible={headerVisible} onGoFollow={onGoFollow} />
  }
  if (slot !== 'discovery' || !variant) return null
  return <DiscoveryGuideCard variant={variant} headerVisible={headerVisible} />
}

function ChecklistSlot({
  headerVisible,
  onGoFollow,
}: Pick<HomeGuideSlotProps, 'headerVisible' | 'onGoFollow'>) {
  const onLayout = useWhenSeen(headerVisible, () => markChecklistSeen())
  return (
    <View onLayout={onLayout}>
      <GettingStartedCard onGoFollow={onGoFollow} />
    </View>
  )
}
