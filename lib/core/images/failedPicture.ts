import { focusManager, onlineManager } from '@tanstack/react-query'
import { useEffect, useState } from 'react'

/**
 * The path of the picture that failed to load. It is forgotten when the network or the member is back, so
 * that the picture is tried again: a screen may stay open for days.
 */
export function useFailedPath() {
  const [failedPath, setFailedPath] = useState<string>()
  useEffect(() => {
    if (!failedPath) return
    const retry = (isBack: boolean) => isBack && setFailedPath(undefined)
    const stops = [onlineManager.subscribe(retry), focusManager.subscribe(retry)]
    return () => stops.forEach((stop) => stop())
  }, [failedPath])
  return [failedPath, setFailedPath] as const
}
