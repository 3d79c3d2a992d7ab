import { parseUrl } from '@/lib/core/parseUrl'

/** Whether nobody on the way can read or change what is sent there. */
export const isPrivate = ({ protocol, hostname }: URL) =>
  protocol === 'https:' ||
  (protocol === 'http:' && (hostname === 'localhost' || hostname === '127.0.0.1'))

export const hasSignIn = ({ username, password }: URL) => username !== '' || password !== ''

/** Whether an address is that of the expected page, down to the order of its query. */
export function isSameDocument(address: string, expected: string): boolean {
  const url = parseUrl(address)
  const page = parseUrl(expected)
  return (
    url !== null &&
    page !== null &&
    !hasSignIn(url) &&
    url.hash === '' &&
    url.origin === page.origin &&
    url.pathname === page.pathname &&
    url.search === page.search
  )
}

/** A text as it can stand in a script, also within a page's markup. */
export const scriptText = (text: string) =>
  JSON.stringify(text).replace(
    /[<\u2028\u2029]/g,
    (char) => `\\u${char.charCodeAt(0).toString(16).padStart(4, '0')}`,
  )

/** A script that hands a text to a page's receiver, unless another page has taken its place. */
export function createInjection(receiver: string, text: string, page: string): string {
  const name = scriptText(receiver)
  return `if(window===window.top&&location.href===${scriptText(page)}&&typeof window[${name}]==="function")window[${name}](${scriptText(text)});true`
}
