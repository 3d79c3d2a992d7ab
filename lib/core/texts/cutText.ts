/** The text's beginning, never ending in half a character, which the backend refuses. */
export const cutText = (text: string, max: number) =>
  text.slice(0, max).replace(/[\ud800-\udbff]$/, '')
