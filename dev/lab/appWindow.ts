import type { PageWindow } from '@/lib/cabinet/page/uiBridge'

/**
 * Makes this window look like one in a native web view. In the browser preview, the page runs in an
 * iframe: it isn't the top window there, and must send its messages to the parent window.
 */
function frameAsWebView(): PageWindow {
  const bridge = {
    postMessage: (text: string) => parent.postMessage({ webViewMessage: text }, location.origin),
  }
  return new Proxy(window as PageWindow, {
    get: (page, name, self) => {
      if (name === 'top' || name === 'parent') return self as unknown
      if (name === 'ReactNativeWebView') return bridge
      const value: unknown = Reflect.get(page, name)
      return typeof value === 'function' && name in Window.prototype ? value.bind(page) : value
    },
    set: (page, name, value) => Reflect.set(page, name, value),
  })
}

export const appWindow: PageWindow = window === top ? window : frameAsWebView()

export const tellApp = (text: string) => appWindow.ReactNativeWebView?.postMessage(text)
