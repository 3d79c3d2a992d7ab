import { revalidateDelayMs } from '@/lib/core/backend/transient'

/** A run that takes longer no longer keeps the next one from starting. */
const RUN_LIMIT_MS = 30_000

interface Revalidation {
  /** Tries again; it calls `stop` once it has succeeded. */
  attempt: (isWanted: () => boolean) => Promise<void>
  onFailure: () => void
  onPendingChange: (pending: boolean) => void
}

/** Repeats a failed read quietly, less and less often, until it is told to stop. */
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
    // Set before the attempt, so that one that hangs is followed by another.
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
    /** The app is back in the foreground: try at once and start over with short waits. */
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
