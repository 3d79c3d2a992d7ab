type AuthResult = { type: 'success'; url: string } | { type: 'cancel' }

const POLL_MS = 200

/**
 * Opens the in-app browser as a pop-up window. A web page can't open URLs of the app's own scheme:
 * the sign-in returns to this origin instead, and its parameters are added to the URL `redirect`.
 */
export function openAuthSessionAsync(address: string, redirect: string): Promise<AuthResult> {
  const target = new URL(address)
  target.searchParams.set('redirect_to', `${location.origin}/signed-in.html`)
  const popup = open(target, 'sign-in', 'width=420,height=640')

  return new Promise((resolve) => {
    const timer = setInterval(() => {
      if (!popup || popup.closed) {
        clearInterval(timer)
        resolve({ type: 'cancel' })
        return
      }
      try {
        if (popup.location.origin !== location.origin) return
      } catch {
        return // Still on the provider's page: reading its URL is not allowed.
      }
      clearInterval(timer)
      const { search, hash } = popup.location
      popup.close()
      resolve({ type: 'success', url: `${redirect}${search}${hash}` })
    }, POLL_MS)
  })
}
