/*
 * Builds the sync configuration and calls the database functions over Supabase's REST address on
 * behalf of one fixed member. Both operations go through `call`, which sets the time limit,
 * repeats a request once after a 401 and turns other failures into exceptions. It sends through
 * `post`, which takes the access token from the current session. The member is checked again after
 * the waits for session, response and body, so an answer that arrives after a change of member is
 * not returned.
 */
import { isRecord, type Fields } from '@/lib/cabinet/model/ownKeys'
import { hasCredentials, isSecure } from '@/lib/cabinet/page/addresses'
import type { CabinetSyncSource } from '@/lib/cabinet/page/boundary'
import { CABINET_LAB_ORIGIN } from '@/lib/cabinet/page/labPage'
import { supabase } from '@/lib/core/backend/supabase'
import { parseUrl } from '@/lib/core/parseUrl'
import { getGuestMode } from '@/lib/core/session/session'
import { settings } from '@/lib/core/settings'

import { CabinetSyncHttpError } from '@/lib/cabinet/sync/cloudResponses'
import type { CabinetPendingWrite } from '@/lib/cabinet/sync/workspace'

export interface CabinetSyncConfig {
  /** The version of the designer page that syncs. */
  source: CabinetSyncSource
  apiOrigin: string
  anonKey: string
}

/** Returns null if rooms can't sync: the page's or Supabase's address is missing or not secure. */
export function getCabinetSyncConfig(): CabinetSyncConfig | null {
  const api = parseUrl(settings.supabaseUrl)
  // Only `api.origin` is kept below, so an address with a path such as `/base` is refused rather
  // than silently shortened.
  const isBareOrigin = api?.pathname === '/' && api.search === '' && api.hash === ''
  if (!CABINET_LAB_ORIGIN || !api || !isBareOrigin || hasCredentials(api) || !isSecure(api))
    return null
  return {
    source: {
      url: `${CABINET_LAB_ORIGIN}/cabinet-sync-v1/?embed=app&workspace=1&preview=1`,
      origin: CABINET_LAB_ORIGIN,
    },
    apiOrigin: api.origin,
    anonKey: settings.supabaseAnonKey,
  }
}

const TIMEOUT = 12_000
const SUPPORTED_SCHEMA = 2

/**
 * The header holds either whole seconds or a date: `30` gives 30, a date ten seconds ahead about
 * 10, a past date 0 and unreadable text undefined.
 */
function secondsOf(retryAfter: string | null): number | undefined {
  if (retryAfter === null) return undefined
  if (/^\d+$/.test(retryAfter)) return Number(retryAfter)
  const seconds = (Date.parse(retryAfter) - Date.now()) / 1000
  return Number.isNaN(seconds) ? undefined : Math.max(0, seconds)
}

/**
 * The database functions that read and save one member's layout. They are called with `fetch`, not
 * through the Supabase client, because the sync needs the Retry-After header of error responses.
 */
export function cabinetSyncRpc(
  { apiOrigin, anonKey }: CabinetSyncConfig,
  memberUid: string,
  isCurrent: () => boolean,
) {
  const assertCurrent = () => {
    if (!isCurrent() || getGuestMode().memberUid !== memberUid) throw new CabinetSyncHttpError(401)
  }

  const post = async (name: string, body: string, signal: AbortSignal): Promise<Response> => {
    assertCurrent()
    // Refreshes an access token that expired while the phone was asleep.
    const { data, error } = await supabase.auth.getSession()
    // Must come before the session check. A failed refresh can leave the session null, which would
    // otherwise be reported as a 401.
    if (error) throw error
    assertCurrent()
    // The session may belong to someone else by now, and its token would then read or save that
    // person's layout.
    if (data.session?.user.id !== memberUid) throw new CabinetSyncHttpError(401)
    const response = await fetch(`${apiOrigin}/rest/v1/rpc/${name}`, {
      method: 'POST',
      headers: {
        apikey: anonKey,
        Authorization: `Bearer ${data.session.access_token}`,
        'Content-Type': 'application/json',
      },
      body,
      signal,
    })
    assertCurrent()
    return response
  }

  const call = async (name: string, args: object): Promise<Fields> => {
    // Serialized once, so the repeated request has the same body, including the `p_write_id` of a
    // save.
    const body = JSON.stringify(args)
    const aborter = new AbortController()
    // One timer covers both attempts and is not restarted for the second.
    const timer = setTimeout(() => aborter.abort(), TIMEOUT)
    try {
      let response = await post(name, body, aborter.signal)
      // Only a 401 from the server leads to a refresh. The one that `assertCurrent` throws skips
      // this and ends the call, and a second 401 from the server falls through to the error below.
      if (response.status === 401) {
        const { error } = await supabase.auth.refreshSession()
        if (error) throw error
        response = await post(name, body, aborter.signal)
      }
      if (!response.ok) {
        throw new CabinetSyncHttpError(
          response.status,
          secondsOf(response.headers.get('Retry-After')),
        )
      }
      const answer: unknown = await response.json()
      assertCurrent()
      if (!isRecord(answer)) throw new Error('Invalid cabinet answer')
      return answer
    } finally {
      clearTimeout(timer)
    }
  }

  return {
    get: (knownRevision: string | null) =>
      call('get_cabinet_layout', {
        p_known_revision: knownRevision,
        p_supported_schema_version: SUPPORTED_SCHEMA,
      }),
    save: ({ expectedRevision, writeId, payloadJson, intent }: CabinetPendingWrite) =>
      call('save_cabinet_layout', {
        p_expected_revision: expectedRevision,
        p_write_id: writeId,
        p_payload_json: payloadJson,
        p_intent: intent,
      }),
  }
}
