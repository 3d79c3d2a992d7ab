import { useRouter } from 'expo-router'
import { useTranslation } from 'react-i18next'
import { Text, View } from 'react-native'

import { Button } from '@/components/core/Button'
import { CategoryPicker } from '@/components/core/CategoryPicker'
import { LanguageSwitcher } from '@/components/core/LanguageSwitcher'
import { TextField } from '@/components/core/TextField'
import { CONSENT_LEGAL_URLS, TOS_VERSION } from '@/lib/core/addresses'
import { useSessionStore } from '@/lib/core/session/session'
import { MIN_AGE } from '@/lib/shell/onboarding'
import { useOnboardingForm } from '@/lib/shell/onboardingForm'

import { TextLink } from '@/components/core/TextLink'
import { AuthForm } from '@/components/shell/AuthPage'
import { ConsentChoices } from '@/components/shell/ConsentChoices'
import { LegalText } from '@/components/shell/LegalText'
import { UsernameField } from '@/components/shell/UsernameField'

/** The form that new members complete after they have signed in for the first time. */
export function Onboarding() {
  const userId = useSessionStore((state) => state.session?.user.id)
  return <OnboardingForm key={userId ?? 'signed-out'} />
}

function OnboardingForm() {
  const { t } = useTranslation(['auth', 'common'])
  const router = useRouter()
  const form = useOnboardingForm()
  const isBusy = form.saving || form.signingOut

  function birthYearError() {
    if (form.yearState === 'underage') return t('onboarding.underage', { age: MIN_AGE })
    return form.yearState === 'invalid' ? t('onboarding.birthYearInvalid') : null
  }

  return (
    <AuthForm>
      <TextLink
        link
        align="end"
        label={t('browse.skip')}
        onPress={() => router.replace('/(tabs)')}
      />
      <View className="gap-5 pt-2">
        <View className="gap-2">
          <Text accessibilityRole="header" className="text-3xl text-ink font-display">
            {t('onboarding.minimal.title')}
          </Text>
          <Text className="text-sm text-muted">{t('onboarding.minimal.hint')}</Text>
        </View>

        <UsernameField
          value={form.username}
          onChange={form.setUsername}
          status={form.usernameStatus}
        />

        <View className="gap-2">
          <Text className="text-sm font-semibold text-ink">{t('onboarding.categoriesLabel')}</Text>
          <CategoryPicker
            selected={form.categories}
            onSelect={form.toggleCategory}
            variant="accent"
            size="md"
            // Cuts the last visible row in half, to show that there is more to scroll to.
            maxHeight={284}
          />
        </View>

        <View className="gap-1.5">
          <TextField
            label={t('onboarding.birthYearLabel')}
            value={form.birthYear}
            onChangeText={form.setBirthYear}
            placeholder={t('onboarding.birthYearPlaceholder')}
            keyboardType="number-pad"
            inputMode="numeric"
            maxLength={4}
            error={birthYearError()}
          />
          <Text className="text-xs text-muted">{t('onboarding.birthYearHint')}</Text>
        </View>

        <View className="gap-3">
          <Text className="text-xs text-muted">
            {t('socialPromotion.version', { version: TOS_VERSION })}
          </Text>
          <ConsentChoices form={form} termsDisabled={form.saving} promotionDisabled={form.saving}>
            <LegalText text="onboarding.agree" documents={CONSENT_LEGAL_URLS} age={MIN_AGE} />
          </ConsentChoices>
        </View>

        <View className="gap-1">
          <Button
            size="lg"
            label={t(form.saving ? 'common:action.saving' : 'onboarding.finish')}
            loading={form.saving}
            disabled={!form.isComplete || form.signingOut}
            onPress={() => void form.finish()}
          />
          <TextLink
            quiet
            label={t(form.signingOut ? 'common:action.signingOut' : 'onboarding.signOut')}
            disabled={isBusy}
            onPress={() => void form.signOut()}
          />
          <LanguageSwitcher />
        </View>
      </View>
    </AuthForm>
  )
}
