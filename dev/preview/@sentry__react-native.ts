/** Crash reports are only logged to the console. */
export function init(): void {
  console.info('[preview] crash reports would start now')
}

export function captureException(error: unknown): void {
  console.info('[preview] a crash report would be sent now', error)
}
