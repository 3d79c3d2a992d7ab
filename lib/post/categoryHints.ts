import { useQuery } from '@tanstack/react-query'

import { supabase } from '@/lib/core/backend/supabase'

const USAGE_FRESH_MS = 5 * 60_000
/** How many of the member's latest posts are read for the categories to offer first. */
const RECENT_POSTS = 10

async function fetchUsageCounts(): Promise<ReadonlyMap<string, number>> {
  const { data } = await supabase.rpc('get_category_usage_counts')
  return new Map(data?.map(({ category, cnt }) => [category, Number(cnt)]))
}

const NO_COUNTS: ReadonlyMap<string, number> = new Map()

/** The number of posts in each category; empty until it is loaded. */
export function useCategoryUsageCounts(): ReadonlyMap<string, number> {
  const { data } = useQuery({
    queryKey: ['category-usage-counts'],
    queryFn: fetchUsageCounts,
    staleTime: USAGE_FRESH_MS,
  })
  return data ?? NO_COUNTS
}

async function fetchRecentCategories(uid: string): Promise<string[]> {
  const { data } = await supabase
    .from('posts')
    .select('categories')
    .eq('author_id', uid)
    .eq('status', 'active')
    .order('created_at', { ascending: false })
    .limit(RECENT_POSTS)
  return [...new Set(data?.flatMap((post) => post.categories ?? []))]
}

/** The categories of the member's last posts, the latest first. */
export function useRecentCategories(uid: string | undefined): readonly string[] {
  const { data } = useQuery({
    queryKey: ['recent-post-categories', uid],
    queryFn: () => fetchRecentCategories(uid!),
    enabled: !!uid,
  })
  return data ?? []
}
