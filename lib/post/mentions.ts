import { router } from 'expo-router'
import { Alert } from 'react-native'

import { i18n } from '@/lib/core/i18n'
import { fetchPublicWebProfile } from '@/lib/core/publicReads'
import { getGuestMode } from '@/lib/core/session'
import { supabase } from '@/lib/core/supabase'

/** Usernames are lower case, so a mention ends before anything else. */
const MENTION = /(?<=^|\s)@([a-z0-9_]{3,20})/g

export interface TextRun {
  text: string
  /** The member that this run mentions. */
  username?: string
}

export function splitMentions(text: string): TextRun[] {
  const runs: TextRun[] = []
  let end = 0
  for (const match of text.matchAll(MENTION)) {
    if (match.index > end) runs.push({ text: text.slice(end, match.index) })
    runs.push({ text: match[0], username: match[1] })
    end = match.index + match[0].length
  }
  if (end < text.length) runs.push({ text: text.slice(end) })
  return runs
}

async function findMember(username: string, asGuest: boolean): Promise<string | undefined> {
  if (asGuest) return (await fetchPublicWebProfile(null, username))?.profile.id
  const { data } = await supabase
    .from('profiles')
    .select('id')
    .eq('username', username)
    .limit(1)
    .maybeSingle()
    .throwOnError()
  return data?.id
}

/** Opens the profile of a mentioned member. */
export async function goMention(username: string): Promise<void> {
  const { isGuestReader, isMemberReady } = getGuestMode()
  if (!isGuestReader && !isMemberReady) return
  const id = await findMember(username, isGuestReader).catch(() => undefined)
  if (id) return router.push({ pathname: '/user/[id]', params: { id } })
  Alert.alert(
    i18n.t('post:mention.notFoundTitle'),
    i18n.t('post:mention.notFoundBody', { username }),
  )
}
