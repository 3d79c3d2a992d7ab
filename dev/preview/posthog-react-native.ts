const note =
  (call: string) =>
  (...values: unknown[]) =>
    console.info(`[preview] analytics would be called now: ${call}`, ...values)

/** Analytics events are only logged to the console. */
export class PostHog {
  optIn = note('optIn')
  optOut = note('optOut')
  identify = note('identify')
  reset = note('reset')
  capture = note('capture')
}
