/** Returns the path of Chromium, or an empty string if Playwright has to find it itself. */
export function findBrowser(): string
