/** A request for a store review is only logged to the console. */
export async function isAvailableAsync(): Promise<boolean> {
  return true
}

export async function hasAction(): Promise<boolean> {
  return true
}

export async function requestReview(): Promise<void> {
  console.info('[preview] the store review would show now')
}
