interface TapHandlers {
  /** How long a tap waits for a second one. */
  windowMs: number
  onSingle: () => void
  onDouble: () => void
}

/** Tells single taps from double taps. A second touch that isn't a tap cancels the first one. */
export function createTapClassifier({ windowMs, onSingle, onDouble }: TapHandlers) {
  let pending: ReturnType<typeof setTimeout> | undefined
  let isSecond = false

  /** Cancels a waiting tap. Returns whether there was one. */
  const cancelPending = () => {
    const wasPending = pending !== undefined
    clearTimeout(pending)
    pending = undefined
    return wasPending
  }

  return {
    begin() {
      isSecond = cancelPending()
    },
    end(success: boolean) {
      const endsSecond = isSecond
      isSecond = false
      if (!success) return
      if (endsSecond) return onDouble()
      cancelPending()
      pending = setTimeout(() => {
        pending = undefined
        onSingle()
      }, windowMs)
    },
    dispose() {
      cancelPending()
      isSecond = false
    },
  }
}
