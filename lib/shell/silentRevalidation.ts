import { revalidateDelayMs } from '@/lib/core/backend/transient'

/** After this time, a hanging attempt doesn't block the next one any more. */
const RUN_LIMIT_MS = 30_000

interface Revalidation {
  /** Retries the read. It has to call `stop` after a success. */
  attempt: (isWanted: () => boolean) => Promise<void>
  onFailure: () => void
  onPendingChange: (pending: boolean) => void
}

/** Retries a failed read in the background, with growing delays, until `stop` is called. */
export function createSilentRevalidation({ attempt, onFailure, onPendingChange }: Revalidation) {
  let pending = false
  let disposed = false
  let failures = 0
  let runningSince = 0
  let timer: ReturnType<typeof setTimeout> | undefined

  const isWanted = () => pending && !disposed

  function setPending(next: boolean) {
    if (pending === next) return
    pending = next
    onPendingChange(next)
  }

  function cancelTimer() {
    clearTimeout(timer)
    timer = undefined
  }

  function scheduleNext() {
    if (!isWanted() || timer) return
    timer = setTimeout(() => {
      timer = undefined
      void run()
    }, revalidateDelayMs(failures++))
  }

  async function run() {
    if (!isWanted()) return
    if (runningSince && Date.now() - runningSince < RUN_LIMIT_MS) return scheduleNext()
    cancelTimer()
    const began = Date.now()
    runningSince = began
    // Scheduled before the attempt: if that hangs, the next one still runs.
    scheduleNext()
    try {
      await attempt(isWanted)
    } catch {
      if (isWanted()) {
        stop()
        onFailure()
      }
    } finally {
      if (runningSince === began) runningSince = 0
    }
    scheduleNext()
  }

  function stop() {
    cancelTimer()
    failures = 0
    setPending(false)
  }

  return {
    start() {
      setPending(true)
      scheduleNext()
    },
    stop,
    /** Retries at once and resets the delays. Called when the app returns to the foreground. */
    hurry() {
      if (!pending) return
      failures = 0
      void run()
    },
    dispose() {
      disposed = true
      cancelTimer()
    },
  }
}
