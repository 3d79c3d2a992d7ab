import { noteServerTime } from '@/lib/core/clock'

/** Reads and writes; a photo takes longer over a poor line. */
const LIMIT_MS = 30_000
const UPLOAD_LIMIT_MS = 120_000

const isUpload = (input: RequestInfo | URL, init?: RequestInit) =>
  !!init?.method &&
  init.method !== 'GET' &&
  String(input instanceof Request ? input.url : input).includes('/storage/v1/object/')

/** Android fails to unpack the body that the answer to a HEAD request, a mere count, doesn't have. */
function headersOf(init?: RequestInit) {
  if (init?.method !== 'HEAD') return init?.headers
  const headers = new Headers(init.headers)
  headers.set('Accept-Encoding', 'identity')
  return headers
}

/**
 * `fetch` for the backend's clients. The phone's own one waits for ever: an answer that doesn't come
 * in time is a lost one, worded as the phone words a lost connection.
 */
export async function fetchInTime(input: RequestInfo | URL, init?: RequestInit): Promise<Response> {
  const limit = new AbortController()
  const callersSignal = init?.signal
  const passOn = () => limit.abort(callersSignal?.reason)
  if (callersSignal?.aborted) passOn()
  callersSignal?.addEventListener('abort', passOn)

  let isLate = false
  const timer = setTimeout(
    () => {
      isLate = true
      limit.abort()
    },
    isUpload(input, init) ? UPLOAD_LIMIT_MS : LIMIT_MS,
  )
  try {
    const sentAt = Date.now()
    const reply = await fetch(input, {
      ...init,
      headers: headersOf(init),
      signal: limit.signal,
    })
    noteServerTime(reply.headers, sentAt)
    // An answer is there when its body is: the limit holds for that too, and half of one is none.
    await reply.clone().blob()
    return reply
  } catch (error) {
    throw isLate ? new TypeError('Network request timed out') : error
  } finally {
    clearTimeout(timer)
    callersSignal?.removeEventListener('abort', passOn)
  }
}
