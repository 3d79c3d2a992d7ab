/** Chromium's path, or an empty text where Playwright finds its own. */
export function findBrowser(): string
