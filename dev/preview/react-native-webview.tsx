import { useEffect, useEffectEvent, useImperativeHandle, useRef, type Ref } from 'react'
import { StyleSheet, type StyleProp, type ViewStyle } from 'react-native'

interface Message {
  nativeEvent: { data: string; url: string }
}
interface Navigation {
  url: string
  isTopFrame: boolean
  navigationType: 'other'
}
interface WebViewHandle {
  injectJavaScript(code: string): void
  postMessage(data: string): void
  reload(): void
  stopLoading(): void
}
interface WebViewProps {
  ref?: Ref<WebViewHandle>
  source?: { uri: string } | { html: string; baseUrl?: string }
  style?: StyleProp<ViewStyle>
  injectedJavaScriptBeforeContentLoaded?: string
  injectedJavaScript?: string
  onMessage?: (message: Message) => void
  onLoadStart?: (event: { nativeEvent: { url: string } }) => void
  onLoad?: (event: { nativeEvent: { url: string } }) => void
  onLoadEnd?: (event: { nativeEvent: { url: string } }) => void
  onShouldStartLoadWithRequest?: (request: Navigation) => boolean
  testID?: string
}

type Page = Window & { Function: FunctionConstructor }

/** Loads pages of `localhost` from the app's own origin, whatever their port. */
const servedFrom = (url: string) => url.replace(/^http:\/\/localhost(:\d+)?(?=\/)/, location.origin)

/** The iframe's window as scripts see it on a phone: the top window at the URL that the app set. */
const asWebView = (page: Page, url: string, send: (data: string) => void) =>
  new Proxy(page, {
    get: (_page, name, self) => {
      if (['window', 'self', 'top', 'parent'].includes(String(name))) return self as unknown
      if (name === 'location') return new URL(url)
      if (name === 'ReactNativeWebView') return { postMessage: send }
      const value: unknown = Reflect.get(page, name)
      // Built-in methods of `window` fail if they are called on the proxy.
      return typeof value === 'function' && !Object.hasOwn(value, 'prototype')
        ? (value.bind(page) as unknown)
        : value
    },
    set: (_page, name, value) => Reflect.set(page, name, value),
  })

const BRIDGE =
  'window.ReactNativeWebView={postMessage:function(data){parent.postMessage({webViewMessage:String(data)},"*")}};'

/**
 * Shows a web view as an iframe. Scripts can be injected only into pages of the app's own origin. A
 * page of another origin can send messages by `parent.postMessage({webViewMessage: text}, …)`.
 */
export function WebView(props: WebViewProps) {
  const { source, style, ref, injectedJavaScriptBeforeContentLoaded, injectedJavaScript } = props
  const frame = useRef<HTMLIFrameElement>(null)
  const url = source && 'uri' in source ? source.uri : 'about:blank'

  const send = (data: string) => props.onMessage?.({ nativeEvent: { data, url } })
  const run = (code: string) => {
    const page = frame.current?.contentWindow as Page | null
    if (!page) return
    try {
      const view = asWebView(page, url, send)
      page.Function('window', 'self', 'top', 'location', code)(view, view, view, view.location)
    } catch (error) {
      console.info('[preview] a script could not run in this page', error)
    }
  }

  useImperativeHandle(ref, () => ({
    injectJavaScript: run,
    postMessage: (data) => frame.current?.contentWindow?.postMessage(data, '*'),
    reload: () => {
      if (frame.current) frame.current.src = frame.current.src
    },
    stopLoading: () => {},
  }))

  useEffect(() => {
    const receive = (event: MessageEvent<{ webViewMessage?: unknown } | null>) => {
      const data = event.data?.webViewMessage
      if (event.source === frame.current?.contentWindow && typeof data === 'string') send(data)
    }
    addEventListener('message', receive)
    return () => removeEventListener('message', receive)
  })

  const startLoad = useEffectEvent(() => props.onLoadStart?.({ nativeEvent: { url } }))
  useEffect(() => startLoad(), [url])

  const allowed =
    props.onShouldStartLoadWithRequest?.({ url, isTopFrame: true, navigationType: 'other' }) ?? true
  const page =
    source && 'html' in source
      ? {
          srcDoc: `<script>${BRIDGE}${injectedJavaScriptBeforeContentLoaded ?? ''}</script>${source.html}`,
        }
      : { src: allowed ? servedFrom(url) : 'about:blank' }

  return (
    <iframe
      ref={frame}
      {...page}
      data-testid={props.testID}
      allow="autoplay; fullscreen; encrypted-media"
      style={{
        border: 0,
        width: '100%',
        height: '100%',
        flex: 1,
        ...(StyleSheet.flatten(style) as object),
      }}
      onLoad={() => {
        // In a page that is loaded by URL, no injected script can run before the page's own.
        if (source && 'uri' in source && injectedJavaScriptBeforeContentLoaded) {
          run(injectedJavaScriptBeforeContentLoaded)
        }
        if (injectedJavaScript) run(injectedJavaScript)
        props.onLoad?.({ nativeEvent: { url } })
        props.onLoadEnd?.({ nativeEvent: { url } })
      }}
    />
  )
}

export default WebView
