/*
 * Searches the profiles with two parallel queries, one for each name column, and joins their rows
 * into one list.
 */
import type { QueryData } from '@supabase/supabase-js'

import { supabase } from '@/lib/core/supabase'
import { uniqueById } from '@/lib/feed/uniqueById'

const MATCHES = 25

/**
 * A function, so that each query starts from its own builder. `MemberRow` follows from the columns
 * selected here.
 */
const memberRows = () => supabase.from('profiles').select('id, username, display_name, avatar_url')

export type MemberRow = QueryData<ReturnType<typeof memberRows>>[number]

/** Members whose user name or, after those, whose display name holds the term. */
export async function searchMembers(term: string, signal: AbortSignal): Promise<MemberRow[]> {
  const matches = (column: 'username' | 'display_name') =>
    memberRows().ilike(column, `%${term}%`).limit(MATCHES).abortSignal(signal).throwOnError()
  const [byUsername, byDisplayName] = await Promise.all([
    matches('username'),
    matches('display_name'),
  ])
  // Somebody who matches in both columns comes back twice, but may be listed only once.
  return uniqueById([...byUsername.data, ...byDisplayName.data])
}
