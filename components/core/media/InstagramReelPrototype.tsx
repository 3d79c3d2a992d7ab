import { useState } from 'react'
import { WebView } from 'react-native-webview'

import {
  buildInstagramReelDocument,
  isInstagramExternalUrl,
  readInstagramEmbedEvent,
  type InstagramEmbedEvent,
  type InstagramReel,
} from '@/lib/core/media/instagramReels'

export type ReelPageStatus = InstagramEmbedEvent | 'transport-error'

interface InstagramReelPrototypeProps {
  reel: InstagramReel
  height: number
  onStatus: (status: ReelPageStatus) => void
  /** Called when a link in the page leads away from it. */
  onExternalLink: (url: string) => void
}

/** A web view with one reel, which can't navigate to other pages. */
export function InstagramReelPrototype(props: InstagramReelPrototypeProps) {
  const { reel, height, onStatus, onExternalLink } = props
  // Distinguishes this page's messages from those of an earlier page.
  const [channel] = useState(() => `ig-${Math.random().toString(36).slice(2)}`)
  const [html] = useState(() => buildInstagramReelDocument(reel, channel))

  const mayLoad = ({ url, isTopFrame }: { url: string; isTopFrame?: boolean }): boolean => {
    if (url === 'about:blank' || url === 'about:srcdoc') return true
    if (!isInstagramExternalUrl(url)) return false
    if (new URL(url).pathname.replace(/\/$/, '') === `/reel/${reel.shortcode}/embed`) return true
    if (isTopFrame === false) return true
    onExternalLink(url)
    return false
  }
  const receive = (data: string) => {
    const event = readInstagramEmbedEvent(parseJson(data), channel)
    if (event) onStatus(event)
  }
  const fail = () => onStatus('transport-error')

  return (
    <WebView
      source={{ html }}
      style={{ width: '100%', height, flex: 0, backgroundColor: '#ffffff' }}
      containerStyle={{ width: '100%', height, flex: 0 }}
      originWhitelist={['*']}
      allowsInlineMediaPlayback
      mediaPlaybackRequiresUserAction
      allowsFullscreenVideo
      javaScriptCanOpenWindowsAutomatically={false}
      setSupportMultipleWindows
      mixedContentMode="never"
      allowFileAccess={false}
      nestedScrollEnabled
      onShouldStartLoadWithRequest={mayLoad}
      onOpenWindow={({ nativeEvent: { targetUrl } }) => {
        if (isInstagramExternalUrl(targetUrl)) onExternalLink(targetUrl)
      }}
      onMessage={({ nativeEvent }) => receive(nativeEvent.data)}
      onError={fail}
      onHttpError={({ nativeEvent }) => nativeEvent.statusCode >= 400 && fail()}
      onContentProcessDidTerminate={fail}
      onRenderProcessGone={fail}
    />
  )
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return null
  }
}
