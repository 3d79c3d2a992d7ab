import { useMutation } from '@tanstack/react-query'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { Alert, View } from 'react-native'

import { FactorHeading } from '@/components/account/FactorHeading'
import { Button } from '@/components/core/Button'
import { CodeField } from '@/components/core/CodeField'
import { TextLink } from '@/components/core/TextLink'
import {
  disableErrorMessage,
  RemovalFailure,
  switchOffAuthenticator,
} from '@/lib/account/authenticator'
import { userMessage } from '@/lib/core/texts/errors'
import { i18n } from '@/lib/core/texts/i18n'

interface AuthenticatorRemovalProps {
  /** After `unclear`, the parent has to read again whether two-factor sign-in is on. */
  onClose: (outcome: 'off' | 'unclear' | 'cancelled') => void
}

/** Asks for a code from the authenticator app, then turns two-factor sign-in off. */
export function AuthenticatorRemoval({ onClose }: AuthenticatorRemovalProps) {
  const { t } = useTranslation(['auth', 'common'])
  const [code, setCode] = useState('')
  const switching = useMutation({
    mutationFn: () => switchOffAuthenticator(code),
    onSuccess: (wasOn) => {
      onClose(wasOn ? 'off' : 'unclear')
      if (wasOn) return
      Alert.alert(
        i18n.t('auth:twoFactor.disable.noFactorTitle'),
        i18n.t('auth:twoFactor.disable.noFactorBody'),
      )
    },
    onError: (error) => {
      if (error instanceof RemovalFailure) {
        onClose('unclear')
        Alert.alert(
          i18n.t('auth:twoFactor.disable.failedTitle'),
          userMessage(error, i18n.t('common:error.tryLater')),
        )
      } else {
        setCode('')
        Alert.alert(i18n.t('auth:twoFactor.verifyFailedTitle'), disableErrorMessage(error))
      }
    },
  })
  const canSubmit = code.length === 6 && !switching.isPending
  return (
    <>
      <FactorHeading
        icon="shield-half-outline"
        title={t('twoFactor.disable.title')}
        intro={t('twoFactor.disable.intro')}
      />
      <View className="gap-3">
        <CodeField
          label={t('twoFactor.disable.title')}
          value={code}
          onChange={setCode}
          editable={!switching.isPending}
          onSubmit={() => canSubmit && switching.mutate()}
        />
        <Button
          variant="danger"
          size="lg"
          label={t(switching.isPending ? 'verifying' : 'twoFactor.disable.submit')}
          loading={switching.isPending}
          disabled={code.length !== 6}
          onPress={() => switching.mutate()}
        />
        <TextLink
          quiet
          label={t('common:action.cancel')}
          disabled={switching.isPending}
          onPress={() => onClose('cancelled')}
        />
      </View>
    </>
  )
}
