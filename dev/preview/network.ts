const browserFetch = window.fetch.bind(window)

/** A lost connection is worded as on the phone; browsers each have their own words for it. */
window.fetch = (...request) =>
  browserFetch(...request).catch((error: unknown) => {
    throw error instanceof TypeError ? new Error(`fetch failed: ${error.message}`) : error
  })
