import { useQuery } from '@tanstack/react-query'

import { supabase } from '@/lib/core/backend/supabase'
import { refreshQueries } from '@/lib/core/queryClient'

export const METRICS = ['likes', 'comments'] as const
export type Metric = (typeof METRICS)[number]
export const BOARDS = ['creator', 'follower'] as const
export type Board = (typeof BOARDS)[number]
export const WINDOWS = ['week', 'month', 'all'] as const
export type RankWindow = (typeof WINDOWS)[number]

/** The backend updates its rankings only from time to time. */
const STALE_MS = 5 * 60_000

async function fetchCreators(
  metric: Metric,
  window: RankWindow,
  places: number,
  signal: AbortSignal,
) {
  const { data } = await supabase
    .rpc('get_leaderboard', { p_limit: places, p_metric: metric, p_window: window })
    .abortSignal(signal)
    .throwOnError()
  return data ?? []
}
export type LeaderboardRowRecord = Awaited<ReturnType<typeof fetchCreators>>[number]

export async function fetchMostFollowed(
  window: RankWindow,
  places: number,
  signal: AbortSignal,
): Promise<LeaderboardRowRecord[]> {
  const { data } = await supabase
    .rpc('get_follower_leaderboard', { p_limit: places, p_window: window })
    .abortSignal(signal)
    .throwOnError()
  return (data ?? []).map(({ followers, ...member }) => ({ ...member, score: followers }))
}

const STRIP_PLACES = 10

/** The members with the most likes or comments of all time, best first. */
export const useTopMembers = (metric: Metric) =>
  useQuery({
    queryKey: ['leaderboard', metric],
    queryFn: ({ signal }) => fetchCreators(metric, 'all', STRIP_PLACES, signal),
    staleTime: STALE_MS,
  })

const PLACES = 50

export interface RankingChoice {
  board: Board
  metric: Metric
  window: RankWindow
}

export const RANKING_KEY = ['lb-page']

export const useRanking = ({ board, metric, window }: RankingChoice) =>
  useQuery({
    queryKey: [...RANKING_KEY, board, metric, window],
    queryFn: ({ signal }) =>
      board === 'creator'
        ? fetchCreators(metric, window, PLACES, signal)
        : fetchMostFollowed(window, PLACES, signal),
    staleTime: STALE_MS,
  })

async function fetchOwnRank(metric: Metric, window: RankWindow, signal: AbortSignal) {
  const { data } = await supabase
    .rpc('get_leaderboard_my_rank', { p_metric: metric, p_window: window })
    .abortSignal(signal)
    .throwOnError()
  return data?.[0] ?? null
}

const OWN_RANK_KEY = ['lb-my-rank']

/** The reader's rank among the creators; null if they are not in the ranking. */
export const useOwnRank = (uid: string | undefined, { board, metric, window }: RankingChoice) =>
  useQuery({
    queryKey: [...OWN_RANK_KEY, metric, window, uid],
    queryFn: ({ signal }) => fetchOwnRank(metric, window, signal),
    staleTime: STALE_MS,
    enabled: !!uid && board === 'creator',
  })

/** Refetches the ranking that is shown, and the reader's own rank. */
export const refreshRankings = () => refreshQueries(RANKING_KEY, OWN_RANK_KEY)
