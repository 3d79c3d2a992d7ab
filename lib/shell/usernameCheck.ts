/*
 * Turns the typed username into a status for a form. The input is debounced, a valid name is
 * looked up in the profiles, and the status is derived on each render from the input, the
 * debounced value and the last answer.
 */
import { useEffect, useState } from 'react'

import { supabase } from '@/lib/core/backend/supabase'
import { useDebouncedValue } from '@/lib/core/forms/debouncedValue'

import { isValidUsername } from '@/lib/shell/onboarding'

const TYPING_PAUSE_MS = 400

type Availability = 'available' | 'taken' | 'error'
export type UsernameStatus = 'idle' | 'checking' | 'invalid' | Availability

async function readAvailability(username: string, userId?: string): Promise<Availability> {
  let others = supabase.from('profiles').select('id').eq('username', username)
  // Leaves out the user's own profile, so that their current name doesn't count as taken.
  if (userId) others = others.neq('id', userId)
  const { data, error } = await others.limit(1)
  if (error) return 'error'
  return data.length > 0 ? 'taken' : 'available'
}

/** Checks whether a username is available, whenever the typing pauses. */
export function useUsernameCheck(username: string, userId: string | undefined) {
  const settled = useDebouncedValue(username, TYPING_PAUSE_MS)
  const [answer, setAnswer] = useState<{ username: string; result: Availability }>()

  useEffect(() => {
    if (!isValidUsername(settled)) return
    let isWanted = true
    void readAvailability(settled, userId)
      .catch(() => 'error' as const)
      .then((result) => {
        if (isWanted) setAnswer({ username: settled, result })
      })
    return () => {
      // Drops a late response once the name or user has changed, so that it can't overwrite a
      // newer answer.
      isWanted = false
    }
  }, [settled, userId])

  function status(): UsernameStatus {
    if (!username) return 'idle'
    if (username !== settled) return 'checking'
    if (!isValidUsername(username)) return 'invalid'
    // An answer counts only for the name it was given for: after "mei" was found available, "mei2"
    // shows "checking" until its own answer arrives.
    return answer?.username === username ? answer.result : 'checking'
  }

  return {
    status: status(),
    /** Marks the username as taken, if the backend refuses it in spite of the check. */
    markTaken: () => setAnswer({ username, result: 'taken' }),
  }
}
