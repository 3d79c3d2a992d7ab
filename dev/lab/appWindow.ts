import type { PageWindow } from '@/lib/cabinet/page/uiBridge'

/**
 * This window as the app's web view has it. In the browser preview that web view is a frame, so the
 * page isn't at the top there, and its messages go to the frame's owner.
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
