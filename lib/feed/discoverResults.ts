import { useGuestMode } from '@/lib/core/session'
import type { DiscoverControls } from '@/lib/feed/discoverControls'
import { useDiscoverQueries } from '@/lib/feed/discoverQueries'

/** Reads the lists that the mode of the Discover screen shows, and no others. */
export function useDiscoverResults(discover: DiscoverControls) {
  const { isGuestReader, isMemberReady } = useGuestMode()
  const { mode, searchTerm, sort, cat, scale, pendingCategory } = discover
  return useDiscoverQueries({
    searchTerm,
    sort,
    cat,
    scale,
    // Without its category, the grid would show posts that nobody asked for.
    wantPosts: (mode === 'posts' || mode === 'both') && !pendingCategory,
    wantSalePosts: mode === 'both' && !pendingCategory,
    wantCatalog: mode === 'catalog',
    wantUsers: mode === 'users',
    wantNewProduct: false,
    isGuestReader,
    isMemberReady,
  })
}

export type DiscoverResults = ReturnType<typeof useDiscoverResults>
