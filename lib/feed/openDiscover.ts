import { clearCategorySource, customTagSearchTerm } from '@/lib/feed/discoverEntry'
import { useGuardedPush } from '@/lib/core/guardedPush'

type DiscoverTarget = { category: string } | { scale: string } | { tag: string }

/** What Discover may still hold from an earlier visit has to go. */
const NO_PARAMS = { category: undefined, scale: undefined, tag: undefined, pick: undefined }

/** Opens Discover on what a chip of a card names; false when the tap was a second one. */
export function useOpenDiscover() {
  const push = useGuardedPush()
  return (target: DiscoverTarget): boolean => {
    clearCategorySource()
    const params = 'tag' in target ? { tag: customTagSearchTerm(target.tag) } : target
    return push({ pathname: '/(tabs)/discover', params: { ...NO_PARAMS, ...params } }, 'navigate')
  }
}
