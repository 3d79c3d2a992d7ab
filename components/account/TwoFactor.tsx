import { useMutation } from '@tanstack/react-query'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { Alert } from 'react-native'

import { AuthenticatorRemoval } from '@/components/account/AuthenticatorRemoval'
import { AuthenticatorSetup } from '@/components/account/AuthenticatorSetup'
import { FactorHeading } from '@/components/account/FactorHeading'
import { Button } from '@/components/core/Button'
import { CentredText } from '@/components/core/CentredText'
import { Page } from '@/components/core/Page'
import { pageStateOf } from '@/components/core/PageNotice'
import { startEnrolment, useAuthenticator, type Enrolment } from '@/lib/account/authenticator'
import { userMessage } from '@/lib/core/texts/errors'
import { i18n } from '@/lib/core/texts/i18n'

/** Turns two-factor sign-in on and off. */
export function TwoFactor() {
  const { t } = useTranslation(['auth', 'common'])
  const authenticator = useAuthenticator()
  const { data: isOn, refetch, setOn } = authenticator
  const [step, setStep] = useState<Enrolment | 'switchingOff' | null>(null)
  const starting = useMutation({
    mutationFn: startEnrolment,
    onSuccess: (enrolment) => (enrolment ? setStep(enrolment) : setOn(true)),
    onError: (failure) =>
      Alert.alert(
        i18n.t('auth:twoFactor.enroll.failedTitle'),
        userMessage(failure, i18n.t('common:error.tryLater')),
      ),
  })

  const unread = { title: t('twoFactor.loadFailedTitle'), hint: t('common:error.tryLater') }

  function content() {
    if (step === 'switchingOff') {
      return (
        <AuthenticatorRemoval
          onClose={(outcome) => {
            setStep(null)
            if (outcome === 'off') setOn(false)
            if (outcome === 'unclear') void refetch()
          }}
        />
      )
    }
    if (step) {
      return (
        <AuthenticatorSetup
          enrolment={step}
          onExpired={() => {
            // Until there is a new secret, the member must not add the old one again.
            setStep(null)
            starting.mutate()
          }}
          onDone={() => {
            setStep(null)
            setOn(true)
          }}
          onCancel={() => {
            setStep(null)
            // The backend may have accepted a code although its response got lost.
            void refetch()
          }}
        />
      )
    }
    if (isOn) {
      return (
        <>
          <FactorHeading
            icon="shield-checkmark"
            title={t('twoFactor.enabled.title')}
            intro={t('twoFactor.enabled.intro')}
          />
          <Button
            variant="dangerGhost"
            size="lg"
            label={t('twoFactor.enabled.disable')}
            onPress={() => setStep('switchingOff')}
          />
          <CentredText className="text-sm text-muted">
            {t('twoFactor.enabled.lostHint')}
          </CentredText>
        </>
      )
    }
    return (
      <>
        <FactorHeading
          icon="shield-outline"
          title={t('twoFactor.off.title')}
          intro={t('twoFactor.off.intro')}
        />
        <Button
          size="lg"
          label={t(starting.isPending ? 'twoFactor.processing' : 'twoFactor.off.enable')}
          loading={starting.isPending}
          onPress={() => starting.mutate()}
        />
      </>
    )
  }

  return (
    <Page
      title={t('twoFactor.title')}
      state={isOn === undefined ? pageStateOf(authenticator, unread) : null}
    >
      {content()}
    </Page>
  )
}
