import { useImperativeHandle, useLayoutEffect, useRef, useState, type Ref } from 'react'
import { WebView } from 'react-native-webview'

import type { CabinetSyncSource } from '@/lib/cabinet/page/boundary'
import { CabinetPageHost, type LabViewEvent } from '@/lib/cabinet/page/pageHost'
import { useLatestRef } from '@/lib/core/latestRef'

export type CabinetLabWebViewHandle = Pick<CabinetPageHost, 'openQuality' | 'sendSync'>

interface CabinetLabWebViewProps {
  ref: Ref<CabinetLabWebViewHandle>
  onEvent: (event: LabViewEvent) => void
  diagnostics: boolean
  /** The designer page that syncs; undefined if sync isn't configured. */
  syncSource?: CabinetSyncSource
}

/** Shows the designer page in a web view. Change `key` to reload it. */
export function CabinetLabWebView({
  ref,
  onEvent,
  diagnostics,
  syncSource,
}: CabinetLabWebViewProps) {
  const view = useRef<WebView>(null)
  const listener = useLatestRef(onEvent)
  const [page] = useState(() => new CabinetPageHost(syncSource, diagnostics))
  // A layout effect, so that the page host is connected before the web view starts to load.
  useLayoutEffect(
    () =>
      page.connect({
        emit: (event) => listener.current(event),
        inject: (script) => view.current?.injectJavaScript(script),
        stop: () => view.current?.stopLoading(),
      }),
    [page, listener],
  )
  useImperativeHandle(ref, () => page, [page])

  return (
    <WebView
      ref={view}
      source={{ uri: page.url }}
      style={{ flex: 1, backgroundColor: 'white' }}
      // Allows all origins here, because mayNavigate() below checks each address.
      originWhitelist={['*']}
      onShouldStartLoadWithRequest={({ url }) => page.mayNavigate(url)}
      injectedJavaScriptBeforeContentLoaded={page.probeScript}
      injectedJavaScript={page.modeScript}
      onLoadStart={({ nativeEvent: { url } }) => page.loadStart(url)}
      onLoadEnd={({ nativeEvent: { url } }) => page.loadEnd(url)}
      onNavigationStateChange={({ url }) => page.movedTo(url)}
      onHttpError={({ nativeEvent: { statusCode, url } }) =>
        page.failed({ type: 'httpError', statusCode, url })
      }
      onError={({ nativeEvent: { code, description, url } }) =>
        page.failed({ type: 'loadError', code, description, url })
      }
      onContentProcessDidTerminate={() => page.failed({ type: 'processTerminated' })}
      onRenderProcessGone={({ nativeEvent: { didCrash } }) =>
        page.failed({ type: 'renderProcessGone', didCrash })
      }
      onMessage={({ nativeEvent: { data, url } }) => page.receive(data, url)}
      javaScriptEnabled
      domStorageEnabled
      allowFileAccess={false}
      allowFileAccessFromFileURLs={false}
      allowUniversalAccessFromFileURLs={false}
      mixedContentMode="never"
      setSupportMultipleWindows={false}
      setBuiltInZoomControls={false}
      textZoom={100}
      bounces={false}
      overScrollMode="never"
      allowsInlineMediaPlayback
    />
  )
}
