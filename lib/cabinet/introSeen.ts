import AsyncStorage from '@react-native-async-storage/async-storage'
import { useEffect, useState } from 'react'

const CABINET_LAB_INTRO_KEY = 'cabinetLab:introSeen:v1'

/**
 * Whether any member has closed the designer's introduction on this device; undefined while storage
 * is read.
 */
export function useIntroSeen(): [isSeen: boolean | undefined, markSeen: () => void] {
  const [isSeen, setIsSeen] = useState<boolean>()
  useEffect(() => {
    let isMounted = true
    const take = (text: string | null) => {
      if (isMounted) setIsSeen((before) => before ?? text === '1')
    }
    AsyncStorage.getItem(CABINET_LAB_INTRO_KEY).then(take, () => take(null))
    return () => {
      isMounted = false
    }
  }, [])
  const markSeen = () => {
    setIsSeen(true)
    AsyncStorage.setItem(CABINET_LAB_INTRO_KEY, '1').catch(() => {})
  }
  return [isSeen, markSeen]
}
