import type { Session } from '@supabase/supabase-js'
import { useNavigation } from 'expo-router'
import { useEffect, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { Alert, View } from 'react-native'

import { Button } from '@/components/core/Button'
import { CentredText } from '@/components/core/CentredText'
import { deleteAccount } from '@/lib/account/accountDeletion'
import { confirmAction } from '@/lib/core/alerts'
import { useAuthOperation, type AuthOperation } from '@/lib/core/session/authOperation'
import { sameAuthSession } from '@/lib/core/session/authSession'
import { useSessionStore } from '@/lib/core/session/session'
import { userMessage } from '@/lib/core/texts/errors'
import { i18n } from '@/lib/core/texts/i18n'

const OUTCOMES = {
  frozen: ['cannotDelete', 'cannotDeleteBody'],
  unanswered: ['interruptedTitle', 'statusUnknown'],
  signOutFailed: ['deletedTitle', 'deletedSignOutFailedBody'],
  sessionChanged: ['deletedTitle', 'deletedSessionChangedBody'],
} as const

function showDeletionFailure(error: unknown, operation: AuthOperation, session: Session): void {
  const { t } = i18n
  if (operation.isCurrent()) {
    const reason = userMessage(error, t('common:error.tryLater'))
    Alert.alert(t('settings:danger.deleteFailed'), reason)
  } else if (sameAuthSession(session, useSessionStore.getState().session)) {
    Alert.alert(t('settings:danger.interruptedTitle'), t('settings:danger.interruptedBody'))
  } else {
    Alert.alert(t('settings:danger.sessionChangedTitle'), t('settings:danger.sessionChangedBody'))
  }
}

/** The button that deletes the account. During the deletion, the screen can't be left. */
export function DeleteAccount() {
  const { t } = useTranslation('settings')
  const session = useSessionStore((state) => state.session)
  const startOperation = useAuthOperation('setup')
  const [isDeleting, setDeleting] = useState(false)
  const setLeaveGuard = useLeaveGuard()

  async function run(operation: AuthOperation, confirmed: Session) {
    setDeleting(true)
    setLeaveGuard(operation)
    try {
      const outcome = await deleteAccount(operation, confirmed, () => setLeaveGuard(null))
      // The redirect to the sign-in screen unmounts this one. Until then the button stays busy.
      if (outcome === 'signedOut') return
      const [title, body] = OUTCOMES[outcome]
      Alert.alert(i18n.t(`settings:danger.${title}`), i18n.t(`settings:danger.${body}`))
    } catch (error) {
      showDeletionFailure(error, operation, confirmed)
    }
    setLeaveGuard(null)
    setDeleting(false)
  }

  function confirmDeleteAccount() {
    const current = useSessionStore.getState().session
    const operation = sameAuthSession(current, session) ? startOperation(current?.user.id) : null
    if (!current || !operation) {
      Alert.alert(t('danger.deleteFailed'), t('danger.statusUnknown'))
      return
    }
    confirmAction({
      title: t('danger.confirmTitle'),
      message: t('danger.confirmBody'),
      confirmText: t('danger.confirmAction'),
      destructive: true,
      onConfirm: () => void run(operation, current),
    })
  }

  return (
    <View className="gap-1">
      <Button
        variant="dangerGhost"
        size="lg"
        label={t(isDeleting ? 'danger.deleting' : 'danger.deleteAccount')}
        loading={isDeleting}
        onPress={confirmDeleteAccount}
      />
      <CentredText className="text-sm text-muted">{t('danger.deleteHint')}</CentredText>
    </View>
  )
}

/**
 * Returns a setter for the operation that keeps the screen open while it is current: leaving would
 * end it halfway.
 */
function useLeaveGuard() {
  const navigation = useNavigation()
  const guard = useRef<AuthOperation | null>(null)
  useEffect(
    () =>
      // Not `usePreventRemove`, which would also block the redirect to the sign-in screen.
      navigation.addListener('beforeRemove', (event) => {
        if (guard.current?.isCurrent()) event.preventDefault()
      }),
    [navigation],
  )
  return (operation: AuthOperation | null) => {
    guard.current = operation
    navigation.setOptions({ gestureEnabled: operation === null })
  }
}
