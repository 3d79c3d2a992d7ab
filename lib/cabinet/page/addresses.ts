import { parseUrl } from '@/lib/core/parseUrl'

/** Whether the connection to an address is secure: it uses HTTPS or stays on this device. */
export const isSecure = ({ protocol, hostname }: URL) =>
  protocol === 'https:' ||
  (protocol === 'http:' && (hostname === 'localhost' || hostname === '127.0.0.1'))

export const hasCredentials = ({ username, password }: URL) => username !== '' || password !== ''

/** Whether an address is exactly the expected page, even in the order of its query parameters. */
export function isSameDocument(address: string, expected: string): boolean {
  const url = parseUrl(address)
  const page = parseUrl(expected)
  return (
    url !== null &&
    page !== null &&
    !hasCredentials(url) &&
    url.hash === '' &&
    url.origin === page.origin &&
    url.pathname === page.pathname &&
    url.search === page.search
  )
}

/** Encodes a text as a string literal for a script, which is also safe inside HTML. */
export const scriptText = (text: string) =>
  JSON.stringify(text).replace(
    /[<\u2028\u2029]/g,
    (char) => `\\u${char.charCodeAt(0).toString(16).padStart(4, '0')}`,
  )

/** A script that calls the global function `receiver` with a text, but only on the given page. */
export function createInjection(receiver: string, text: string, page: string): string {
  const name = scriptText(receiver)
  return `if(window===window.top&&location.href===${scriptText(page)}&&typeof window[${name}]==="function")window[${name}](${scriptText(text)});true`
}
