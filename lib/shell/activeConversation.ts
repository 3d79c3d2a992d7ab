/** The chat that is on the screen now: its messages need no notification. */
let active: string | null = null

export function setActiveConversation(id: string | null): void {
  active = id
}

export const getActiveConversation = () => active
