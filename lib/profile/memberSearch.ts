import type { Tables } from '@/lib/core/database.types'
import { uniqueById } from '@/lib/core/lists/uniqueById'
import { searchPattern } from '@/lib/core/searchPattern'
import { supabase } from '@/lib/core/supabase'

const MATCHES = 25

export type MemberRow = Pick<Tables<'profiles'>, 'id' | 'username' | 'display_name' | 'avatar_url'>

/** Members whose user name or, after those, whose display name holds the term. */
export async function searchMembers(term: string, signal: AbortSignal): Promise<MemberRow[]> {
  const { data } = await supabase
    .rpc('search_members', { p_pattern: searchPattern(term), p_limit: MATCHES })
    .abortSignal(signal)
    .throwOnError()
  return uniqueById(data)
}
