/**
 * Returns at most `max` characters of a text. Never ends in half a surrogate pair, which the
 * backend would refuse.
 */
export const cutText = (text: string, max: number) =>
  text.slice(0, max).replace(/[\ud800-\udbff]$/, '')
