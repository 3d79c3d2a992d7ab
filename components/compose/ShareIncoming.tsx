import { useNavigation, useRoute, useRouter } from 'expo-router'
import { useEffect, useEffectEvent, useRef } from 'react'
import { useTranslation } from 'react-i18next'
import { Text, View } from 'react-native'

import { Spinner } from '@/components/core/Spinner'
import { decideShareExit, SHARE_INCOMING_PATH } from '@/lib/compose/incomingShare'
import { receiveShare } from '@/lib/compose/receiveShare'
import { peekShareHandoffId } from '@/lib/compose/shareHandoff'
import { useGuestMode } from '@/lib/core/session/session'
import { toast } from '@/lib/core/toast'
import { clearReturnTo, peekReturnTo } from '@/lib/shell/returnPath'

interface StackState {
  index: number
  routes: { key: string; name: string }[]
}
interface StackNavigation {
  getState: () => StackState
  reset: (state: { index: number; routes: { name: string }[] }) => void
  goBack: () => void
}

/** Opens when another app shares something with this one, and passes it on to the compose form. */
export function ShareIncoming() {
  const { t } = useTranslation('compose', { keyPrefix: 'incomingShare' })
  const { memberUid } = useGuestMode()
  const leave = useLeave()
  const hasStarted = useRef(false)

  const acceptShare = useEffectEvent(async (uid: string) => {
    if (peekReturnTo() === SHARE_INCOMING_PATH) clearReturnTo()
    const isForCompose = (await receiveShare(uid)) || peekShareHandoffId() !== null
    if (!isForCompose) toast(t('empty'), 'info')
    leave(isForCompose)
  })
  useEffect(() => {
    if (!memberUid || hasStarted.current) return
    hasStarted.current = true
    void acceptShare(memberUid)
  }, [memberUid])

  return (
    <View className="flex-1 items-center justify-center gap-3 bg-paper px-8">
      <Spinner size="large" />
      <Text className="text-center text-base text-muted">{t('loading')}</Text>
    </View>
  )
}

/**
 * Returns a function that closes this screen. With `toCompose`, it then opens the compose form. If
 * the member has another screen open over the tabs, only a toast mentions the form.
 */
function useLeave() {
  const { t } = useTranslation('compose', { keyPrefix: 'incomingShare' })
  const router = useRouter()
  const navigation = useNavigation<StackNavigation>()
  const { key } = useRoute()

  return (toCompose: boolean) => {
    const { routes } = navigation.getState()
    const exit = decideShareExit(routes, key)
    const tabs = { name: '(tabs)', state: { routes: [{ name: toCompose ? 'compose' : 'index' }] } }
    switch (exit) {
      case 'resetToTabs':
        return navigation.reset({ index: 0, routes: [tabs] })
      case 'dismissToTabs':
        return toCompose ? router.dismissTo('/(tabs)/compose') : navigation.goBack()
      case 'replace':
        return router.replace(toCompose ? '/(tabs)/compose' : '/(tabs)')
      case 'remove':
      case 'replaceAtSelf': {
        const others = routes.flatMap<{ name: string }>((route) => {
          if (route.key !== key) return [route]
          return exit === 'remove' ? [] : [tabs]
        })
        navigation.reset({ index: others.length - 1, routes: others })
      }
    }
    if (toCompose) toast(t('continueInCompose'), 'info')
  }
}
