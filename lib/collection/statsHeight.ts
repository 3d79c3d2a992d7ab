import AsyncStorage from '@react-native-async-storage/async-storage'
import { useEffect, useState } from 'react'

/** The height of most cards, used until this phone has shown the member's own. */
const USUAL_HEIGHT = 172

const keyOf = (uid: string) => `collection:statsHeight:${uid}`

/** The last height of the member's statistics card, to reserve its space; 0 if there was none. */
export function useStatsHeight(uid: string): number {
  const [height, setHeight] = useState(USUAL_HEIGHT)
  useEffect(() => {
    AsyncStorage.getItem(keyOf(uid)).then(
      (text) => text && setHeight(Number(text)),
      () => {},
    )
  }, [uid])
  return height
}

export const rememberStatsHeight = (uid: string, height: number) =>
  void AsyncStorage.setItem(keyOf(uid), String(height)).catch(() => {})
