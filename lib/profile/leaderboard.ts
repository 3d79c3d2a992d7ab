import { useQuery } from '@tanstack/react-query'

import { supabase } from '@/lib/core/supabase'

export const STRIP_METRICS = ['likes', 'comments'] as const
export type StripMetric = (typeof STRIP_METRICS)[number]

const PLACES = 10

async function fetchTopMembers(metric: StripMetric, signal: AbortSignal) {
  const { data } = await supabase
    .rpc('get_leaderboard', { p_limit: PLACES, p_metric: metric, p_window: 'all' })
    .abortSignal(signal)
    .throwOnError()
  return data
}

/** The members with the most likes or comments of all time, best first. */
export function useTopMembers(metric: StripMetric) {
  return useQuery({
    queryKey: ['leaderboard', metric],
    queryFn: ({ signal }) => fetchTopMembers(metric, signal),
    staleTime: 5 * 60_000,
  })
}
