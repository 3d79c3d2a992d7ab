/** Returns the path of Chromium, or an empty string if Playwright can find the browser itself. */
export function findBrowser(): string
