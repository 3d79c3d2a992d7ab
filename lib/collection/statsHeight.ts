import AsyncStorage from '@react-native-async-storage/async-storage'
import { useEffect, useState } from 'react'

/** That of most cards, for members whose figures this phone hasn't shown yet. */
const USUAL_HEIGHT = 172

const keyOf = (uid: string) => `collection:statsHeight:${uid}`

/** How high the card with a member's figures was when it last showed, 0 for none: its place can be held. */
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
