/** The chat that is on the screen now: its messages need no notification. */
let active: { id: string | null } = { id: null }

/** Answers how to leave it again; once another one is on the screen, that changes nothing. */
export function setActiveConversation(id: string | null): () => void {
  const visit = { id }
  active = visit
  return () => {
    if (active === visit) active = { id: null }
  }
}

export const getActiveConversation = () => active.id
