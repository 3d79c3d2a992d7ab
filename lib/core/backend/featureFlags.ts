import { queryOptions, useQuery } from '@tanstack/react-query'

import type { Tables } from '@/lib/core/backend/database.types'
import { supabase } from '@/lib/core/backend/supabase'
import { queryClient } from '@/lib/core/queryClient'

export const FLAG_DEFAULTS = {
  following_feed_view: false,
  received_likes_rpc: false,
  collection_stats_rpc: false,
  market_post_gate: false,
} as const satisfies Record<string, boolean>

export type FeatureFlag = keyof typeof FLAG_DEFAULTS
type FlagMap = Partial<Record<FeatureFlag, boolean>>
export type FeatureFlagRecord = Tables<'feature_flags'>

const isKnownFlag = (key: string): key is FeatureFlag => Object.hasOwn(FLAG_DEFAULTS, key)

export function flagsFromRows(
  rows: readonly FeatureFlagRecord[] | null | undefined,
  error?: unknown,
): FlagMap {
  const flags: FlagMap = {}
  if (error || !rows) return flags
  for (const { key, enabled } of rows) if (isKnownFlag(key)) flags[key] = enabled
  return flags
}

export function resolveFlag(flags: FlagMap | null | undefined, key: FeatureFlag): boolean {
  return flags?.[key] ?? FLAG_DEFAULTS[key]
}

/** Reads the backend's flags. If that fails, the defaults apply, so that screens load anyway. */
const flagsQuery = queryOptions({
  queryKey: ['feature-flags'],
  queryFn: async () => {
    const { data, error } = await supabase.from('feature_flags').select('key, enabled')
    return flagsFromRows(data, error)
  },
  staleTime: 5 * 60_000,
})

export const useFeatureFlags = (enabled = true) => useQuery({ ...flagsQuery, enabled })

/** Loads the flags when the app starts. If they came after a screen, its list would load twice. */
export const prefetchFeatureFlags = () => queryClient.prefetchQuery(flagsQuery)

export function useFeatureFlag(key: FeatureFlag, enabled = true): boolean {
  return resolveFlag(useFeatureFlags(enabled).data, key)
}
