import { useState } from 'react'
import type { RefreshControlProps } from 'react-native'

import { Refresher } from '@/components/core/lists/Refresher'

interface OwnPullProps extends Omit<RefreshControlProps, 'refreshing' | 'onRefresh'> {
  onRefresh: () => Promise<unknown>
}

/** Pulling down reads again; the indicator shows for the member's own pulls only. */
export function OwnPull({ onRefresh, ...control }: OwnPullProps) {
  const [isPulled, setIsPulled] = useState(false)
  const refresh = () => {
    setIsPulled(true)
    void onRefresh().finally(() => setIsPulled(false))
  }
  return <Refresher {...control} refreshing={isPulled} onRefresh={refresh} />
}
