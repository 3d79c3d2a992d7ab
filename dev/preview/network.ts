const browserFetch = window.fetch.bind(window)

/** Gives network errors a message that the app recognises: each browser has another one. */
window.fetch = (...request) =>
  browserFetch(...request).catch((error: unknown) => {
    throw error instanceof TypeError ? new Error(`fetch failed: ${error.message}`) : error
  })
