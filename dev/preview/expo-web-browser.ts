type AuthResult = { type: 'success'; url: string } | { type: 'cancel' }

const POLL_MS = 200

/**
 * The in-app browser as a pop-up window. A page can't be sent to the app's own scheme, so the
 * sign-in returns to this page's address and its answer is handed on under the one asked for.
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
        return // Still on the provider's page, whose address is not ours to read.
      }
      clearInterval(timer)
      const { search, hash } = popup.location
      popup.close()
      resolve({ type: 'success', url: `${redirect}${search}${hash}` })
    }, POLL_MS)
  })
}
