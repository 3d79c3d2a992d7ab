import { useState } from 'react'
import { RefreshControl, type RefreshControlProps } from 'react-native'

import { useThemeColors } from '@/lib/core/theme'

interface OwnPullProps extends Omit<RefreshControlProps, 'refreshing' | 'onRefresh'> {
  onRefresh: () => Promise<unknown>
}

/** Pulling down reads again; the indicator shows for the member's own pulls only. */
export function OwnPull({ onRefresh, ...control }: OwnPullProps) {
  const { accent, surface } = useThemeColors()
  const [isPulled, setIsPulled] = useState(false)
  const refresh = () => {
    setIsPulled(true)
    void onRefresh().finally(() => setIsPulled(false))
  }
  return (
    <RefreshControl
      colors={[accent]}
      tintColor={accent}
      progressBackgroundColor={surface}
      {...control}
      refreshing={isPulled}
      onRefresh={refresh}
    />
  )
}
