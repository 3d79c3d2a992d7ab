const note =
  (call: string) =>
  (...values: unknown[]) =>
    console.info(`[preview] analytics would be told now: ${call}`, ...values)

/** What analytics are told is only noted on the console. */
export class PostHog {
  optIn = note('optIn')
  optOut = note('optOut')
  identify = note('identify')
  reset = note('reset')
  capture = note('capture')
}
