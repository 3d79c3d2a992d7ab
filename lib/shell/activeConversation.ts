/**
 * The chat on the screen: its messages need no notification while the app is in front. It stays set
 * when the member leaves the app: a notification that they tap then finds its chat already open.
 */
let active: { id: string | null } = { id: null }

/** Returns a function that clears it again, unless another chat is on the screen by then. */
export function setActiveConversation(id: string | null): () => void {
  const visit = { id }
  active = visit
  return () => {
    if (active === visit) active = { id: null }
  }
}

export const getActiveConversation = () => active.id
