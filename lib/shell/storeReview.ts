import AsyncStorage from '@react-native-async-storage/async-storage'
import * as StoreReview from 'expo-store-review'
import { useEffect, useRef } from 'react'

import { supabase } from '@/lib/core/backend/supabase'
import { useGuestMode } from '@/lib/core/session/session'

const APP_OPENS_KEY = 'review_app_opens'
const PROMPT_SHOWN_KEY = 'review_prompt_shown'
const OPEN_THRESHOLD = 5
const LIKE_THRESHOLD = 5

/** Counts this start of the app and returns the total; 0 if it can't be stored. */
export async function recordAppOpen(): Promise<number> {
  try {
    const opens = (Number.parseInt((await AsyncStorage.getItem(APP_OPENS_KEY)) ?? '', 10) || 0) + 1
    await AsyncStorage.setItem(APP_OPENS_KEY, String(opens))
    return opens
  } catch {
    return 0
  }
}

async function readReceivedLikes(userId: string): Promise<number> {
  const { data } = await supabase.rpc('get_received_likes', { p_user: userId })
  return typeof data === 'number' ? data : 0
}

/** Asks for a review in the store, only once, after some starts of the app or some likes. */
export async function maybeRequestReview(userId: string): Promise<void> {
  try {
    if ((await AsyncStorage.getItem(PROMPT_SHOWN_KEY)) === '1') return
    const isEligible =
      (await recordAppOpen()) >= OPEN_THRESHOLD ||
      (await readReceivedLikes(userId)) >= LIKE_THRESHOLD
    if (!isEligible || !(await StoreReview.isAvailableAsync())) return
    await StoreReview.requestReview()
    await AsyncStorage.setItem(PROMPT_SHOWN_KEY, '1')
  } catch {
    // The next start of the app tries again.
  }
}

export function useStoreReview(): void {
  const { memberUid } = useGuestMode()
  const isDone = useRef(false)
  useEffect(() => {
    if (!memberUid || isDone.current) return
    isDone.current = true
    void maybeRequestReview(memberUid)
  }, [memberUid])
}
