/**
 * The chat on the screen: its messages need no notification. It counts as such in the background, too:
 * otherwise each notification that is tapped there would open the chat once more.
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
