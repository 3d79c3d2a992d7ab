import { useQuery } from '@tanstack/react-query'
import { Linking } from 'react-native'
import { create } from 'zustand'

import { announcementLink } from '@/lib/account/announcementLinks'
import { supabase } from '@/lib/core/backend/supabase'
import { useGuardedPush } from '@/lib/core/screens/guardedPush'
import { isMemberReady, useSessionStore } from '@/lib/core/session/session'
import { useLocalePref } from '@/lib/core/texts/language'

export interface AnnouncementRecord {
  id: string
  title: string
  body: string
  image_url: string | null
  link_type: string | null
  link_value: string | null
  created_at: string
}

const MINUTE = 60_000

async function fetchActiveAnnouncement(): Promise<AnnouncementRecord | null> {
  const { data } = await supabase.rpc('get_active_announcement').throwOnError()
  return data as AnnouncementRecord | null
}

/** Reports what a member did with an announcement. Runs in the background and ignores failures. */
const report = (call: PromiseLike<unknown>) => void call.then(null, () => {})

/** The last dismissed announcement and its member: hidden even if the backend still returns it. */
const useDismissed = create<{ uid?: string; id?: string }>(() => ({}))

/** The announcement that the member hasn't dismissed yet, and a function to dismiss it. */
export function useAnnouncement() {
  const uid = useSessionStore((state) => state.session?.user.id)
  const isReady = useSessionStore(isMemberReady)
  const isLanguageKnown = useLocalePref((state) => state.hydrated)
  const dismissedId = useDismissed((dismissed) =>
    dismissed.uid === uid ? dismissed.id : undefined,
  )
  const { data } = useQuery({
    queryKey: ['active-announcement', uid],
    queryFn: fetchActiveAnnouncement,
    enabled: isReady,
    staleTime: 5 * MINUTE,
    gcTime: 30 * MINUTE,
  })
  const shown = isReady && isLanguageKnown && data?.id !== dismissedId ? data : null

  const dismiss = () => {
    if (!shown) return
    useDismissed.setState({ uid, id: shown.id })
    report(supabase.rpc('dismiss_announcement', { p_id: shown.id }))
  }
  return { announcement: shown ?? null, dismiss }
}

export function useAnnouncementDetail(id: string | undefined) {
  return useQuery({
    queryKey: ['announcement', id],
    queryFn: async () => {
      const { data } = await supabase.rpc('get_announcement', { p_id: id! }).throwOnError()
      return data as AnnouncementRecord | null
    },
    enabled: !!id,
  })
}

/** Returns a function that opens the link of an announcement; null without a valid link. */
export function useAnnouncementLink(
  { id, link_type, link_value }: AnnouncementRecord,
  source: 'popup' | 'detail',
): (() => void) | null {
  const push = useGuardedPush()
  const destination = announcementLink(link_type, link_value)
  if (!destination) return null
  return () => {
    if (destination.kind === 'external') Linking.openURL(destination.url).catch(() => {})
    else if (!push(destination.href)) return
    report(supabase.rpc('record_announcement_click', { p_id: id, p_source: source }))
  }
}
