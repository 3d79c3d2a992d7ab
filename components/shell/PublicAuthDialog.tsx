import { useRouter } from 'expo-router'
import { useEffect } from 'react'
import { useTranslation } from 'react-i18next'
import { Modal, Pressable, View } from 'react-native'

import { AboveKeyboard } from '@/components/core/AboveKeyboard'
import { IconButton } from '@/components/core/IconButton'
import { SignIn } from '@/components/shell/SignIn'
import { endTap } from '@/lib/core/screens/tapOnce'
import { useSessionStore } from '@/lib/core/session/session'
import { dueSignInStep } from '@/lib/shell/gating'
import { usePublicAuthDialogStore } from '@/lib/shell/publicAuthDialog'

const MAX_HEIGHT = 760

/** A dialog to sign in without leaving the current page. Mounted once, by the root layout. */
export function PublicAuthDialog() {
  const router = useRouter()
  const { t } = useTranslation('auth')
  const { intent, close, handoff } = usePublicAuthDialogStore()
  const { session, loading, profile, mfaRequired } = useSessionStore()
  useEffect(endTap, [intent])

  useEffect(() => {
    if (!intent || loading || !session) return
    handoff()
    // If no step is left, `useRouteGating` redirects from the sign-in screen to the intended page.
    router.push(`/(auth)/${dueSignInStep({ mfaRequired, profile }) ?? 'sign-in'}`)
  }, [intent, session, loading, profile, mfaRequired, handoff, router])

  return (
    <Modal
      visible={!!intent}
      transparent
      statusBarTranslucent
      navigationBarTranslucent
      animationType="fade"
      onRequestClose={close}
    >
      <AboveKeyboard
        style={{ alignItems: 'center', justifyContent: 'center', paddingHorizontal: 16 }}
      >
        <Pressable
          accessibilityRole="button"
          accessibilityLabel={t('browse.start')}
          onPress={close}
          className="absolute inset-0 bg-black/50"
        />
        <View
          accessibilityViewIsModal
          style={{ width: '100%', maxWidth: 480, height: '90%', maxHeight: MAX_HEIGHT }}
          className="overflow-hidden rounded-3xl bg-paper"
        >
          <View className="items-end px-2 pt-2">
            <IconButton
              icon="close"
              label={t('publicWeb.close')}
              onPress={close}
              iconClassName="text-muted"
            />
          </View>
          {intent && <SignIn contextHint={t(`actionHint.${intent.kind}`)} onBrowse={close} />}
        </View>
      </AboveKeyboard>
    </Modal>
  )
}
