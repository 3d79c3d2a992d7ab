import NetInfo from '@react-native-community/netinfo'
import { useEffect, useRef, useState } from 'react'

import { getCabinetSyncConfig } from '@/lib/cabinet/sync/backend'
import { CabinetSyncConnection, NOT_CONNECTED } from '@/lib/cabinet/sync/connection'
import { useIsScreenVisible } from '@/lib/core/screens/screenVisibility'
import { useAuthOperation } from '@/lib/core/session/authOperation'
import { getGuestMode } from '@/lib/core/session/session'

/**
 * Connects the designer page with the sync of the member's room. The screen reports the page's
 * loads and messages. Each load starts a new connection; a new `generation` ends the current one.
 */
export function useCabinetSyncHost(
  memberUid: string,
  generation: number,
  send: (text: string) => boolean,
) {
  const [config] = useState(getCabinetSyncConfig)
  const [state, setState] = useState(NOT_CONNECTED)
  const beginOperation = useAuthOperation('member')
  const connection = useRef<CabinetSyncConnection | null>(null)
  const isVisible = useIsScreenVisible()
  const isOnline = useRef(true)

  const end = () => {
    connection.current?.end()
    connection.current = null
  }
  const reset = () => {
    end()
    setState(NOT_CONNECTED)
  }

  useEffect(() => end, [generation, memberUid])

  useEffect(() => connection.current?.setVisible(isVisible), [isVisible])

  useEffect(
    () =>
      NetInfo.addEventListener(({ isConnected, isInternetReachable }) => {
        isOnline.current = isConnected !== false && isInternetReachable !== false
        connection.current?.setOnline(isOnline.current)
      }),
    [],
  )

  const controller = () => connection.current?.controller

  return {
    ...state,
    source: config?.source,
    reset,
    documentLoaded: () => {
      if (!config || getGuestMode().memberUid !== memberUid) return
      reset()
      const operation = beginOperation(memberUid)
      if (!operation) return setState({ ...NOT_CONNECTED, bootFailed: true })
      const next = new CabinetSyncConnection({
        config,
        memberUid,
        isSignedIn: operation.isCurrent,
        send,
        onChange: (change) => {
          if (connection.current === next) setState((before) => ({ ...before, ...change }))
        },
      })
      connection.current = next
      next.setVisible(isVisible)
      next.setOnline(isOnline.current)
      next.start()
    },
    receive: (text: string) => connection.current?.receive(text),
    claim: async () => (await connection.current?.claim()) ?? false,
    clear: async () => controller()?.clear(),
    useCloud: async () => controller()?.useCloud(),
    keepLocal: async (clear?: boolean) => controller()?.keepLocal(clear),
    recover: async () => controller()?.recover(),
    refreshPreview: async () => controller()?.refreshPreview(),
    showLocalPreview: async () => controller()?.showLocalPreview(),
  }
}

export type CabinetSyncHost = ReturnType<typeof useCabinetSyncHost>
