import { useQuery } from '@tanstack/react-query'
import { router } from 'expo-router'
import { useState } from 'react'
import { Alert, type TextInputSelectionChangeEvent } from 'react-native'

import { fetchPublicWebProfile } from '@/lib/core/backend/publicReads'
import { searchPattern } from '@/lib/core/backend/searchPattern'
import { supabase } from '@/lib/core/backend/supabase'
import { useDebouncedValue } from '@/lib/core/forms/debouncedValue'
import { uniqueById } from '@/lib/core/lists/uniqueById'
import { getGuestMode, useSessionStore } from '@/lib/core/session/session'
import { i18n } from '@/lib/core/texts/i18n'
import type { MemberRow } from '@/lib/profile/memberSearch'

/** User names are in lower case, so a mention ends before any capital letter. */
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

const SEARCH_DELAY_MS = 180
const SUGGESTIONS = 6
const MENTION_AT_CURSOR = /(?:^|\s)[@＠]([^\s@]{1,30})$/u

/** The name that is being typed after an `@`, which may be full-width; null if there is none. */
const nameBefore = (text: string, cursor: number): string | null =>
  MENTION_AT_CURSOR.exec(text.slice(0, cursor))?.[1] ?? null

/** Finds members by the start of their user name, then those by any part of their display name. */
async function suggestMembers(typed: string, signal: AbortSignal): Promise<MemberRow[]> {
  const search = async (p_pattern: string) => {
    const { data } = await supabase
      .rpc('search_members', { p_pattern, p_limit: SUGGESTIONS })
      .abortSignal(signal)
    return data ?? []
  }
  const pattern = searchPattern(typed)
  const [beginning, holding] = await Promise.all([search(pattern.slice(1)), search(pattern)])
  const lower = typed.toLowerCase()
  return uniqueById([
    ...beginning.filter((member) => member.username.startsWith(lower)),
    ...holding.filter((member) => member.display_name?.toLowerCase().includes(lower)),
  ])
}

/** Suggests whom to mention while a text is typed, and puts the chosen member into it. */
export function useMentionSuggestions(
  text: string,
  setText: (text: string) => void,
  enabled = true,
) {
  const memberUid = useSessionStore((state) => state.session?.user.id)
  const [cursor, setCursor] = useState(text.length)
  const [selection, setSelection] = useState<{ start: number; end: number }>()

  const typed = enabled ? nameBefore(text, cursor) : null
  const settled = useDebouncedValue(typed, SEARCH_DELAY_MS)
  const { data } = useQuery({
    queryKey: ['mention-suggestions', settled],
    queryFn: ({ signal }) => suggestMembers(settled!, signal),
    enabled: !!settled,
    // Keeps the previous suggestions while more of a name is typed, so that the list doesn't
    // flicker.
    placeholderData: (previous, query) =>
      settled?.startsWith(String(query?.queryKey[1])) ? previous : undefined,
  })

  return {
    suggestions: typed
      ? (data ?? []).filter(({ id }) => id !== memberUid).slice(0, SUGGESTIONS)
      : [],
    selection,
    onSelectionChange: (event: TextInputSelectionChangeEvent) => {
      setCursor(event.nativeEvent.selection.end)
      setSelection(undefined)
    },
    applyMention: ({ username }: Pick<MemberRow, 'username'>) => {
      const name = nameBefore(text, cursor)
      if (name === null) return
      const before = `${text.slice(0, cursor - name.length - 1)}@${username} `
      setText(before + text.slice(cursor))
      setCursor(before.length)
      setSelection({ start: before.length, end: before.length })
    },
  }
}
