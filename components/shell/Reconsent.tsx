import { useTranslation } from 'react-i18next'
import { Text, View } from 'react-native'

import { Button } from '@/components/core/Button'
import { LanguageSwitcher } from '@/components/core/LanguageSwitcher'
import { CONSENT_LEGAL_URLS, TOS_VERSION } from '@/lib/core/addresses'
import { useSessionStore } from '@/lib/core/session/session'
import { useReconsentForm } from '@/lib/shell/reconsentForm'

import { TextLink } from '@/components/core/TextLink'
import { AuthForm, AuthHeading } from '@/components/shell/AuthPage'
import { ConsentChoices } from '@/components/shell/ConsentChoices'
import { LegalText } from '@/components/shell/LegalText'
import { SocialPromotionSettings } from '@/components/shell/SocialPromotionSettings'

/** Asks members to accept the terms again after they have changed. */
export function Reconsent() {
  const userId = useSessionStore((state) => state.session?.user.id)
  return <ReconsentForm key={userId ?? 'signed-out'} />
}

function ReconsentForm() {
  const { t } = useTranslation(['auth', 'common'])
  const form = useReconsentForm()
  return (
    <AuthForm>
      <View className="gap-5">
        <AuthHeading
          icon="document-text-outline"
          title={t('reconsent.title')}
          body={t('socialPromotion.version', { version: TOS_VERSION })}
        />
        <Text className="text-sm text-ink">{t('socialPromotion.changes')}</Text>
        <SocialPromotionSettings
          withdrawalOnly
          disabled={form.saving || form.signingOut}
          onBusyChange={form.setSettingsBusy}
          onWithdrawn={() => form.setPromotion(false)}
        />
        <ConsentChoices
          form={form}
          termsDisabled={form.saving || form.settingsBusy}
          promotionDisabled={form.isBusy}
        >
          <LegalText text="reconsent.agree" documents={CONSENT_LEGAL_URLS} />
        </ConsentChoices>
        <View className="gap-1">
          <Button
            size="lg"
            label={t(form.saving ? 'common:action.saving' : 'reconsent.accept')}
            loading={form.saving}
            disabled={!form.termsAccepted || form.signingOut || form.settingsBusy}
            onPress={() => void form.accept()}
          />
          <TextLink
            quiet
            label={t('reconsent.decline')}
            disabled={form.isBusy}
            onPress={() => void form.signOut()}
          />
          <LanguageSwitcher />
        </View>
      </View>
    </AuthForm>
  )
}
