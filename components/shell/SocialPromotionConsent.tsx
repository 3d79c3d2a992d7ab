import { useTranslation } from 'react-i18next'
import { Text, View } from 'react-native'

import { CONSENT_LEGAL_URLS } from '@/lib/core/addresses'

import { TextLink } from '@/components/core/TextLink'
import { ConsentCheckbox } from '@/components/shell/ConsentCheckbox'
import { openDocument } from '@/components/shell/LegalText'

interface SocialPromotionConsentProps {
  checked: boolean
  onChange: (checked: boolean) => void
  disabled?: boolean
}

/** The member's choice whether the product may show their posts on social media. */
export function SocialPromotionConsent({
  checked,
  onChange,
  disabled = false,
}: SocialPromotionConsentProps) {
  const { t } = useTranslation('auth')
  return (
    <View>
      <Text className="text-sm font-bold text-ink">{t('socialPromotion.title')}</Text>
      <Text className="pt-1.5 text-xs text-muted">{t('socialPromotion.description')}</Text>
      <ConsentCheckbox
        label={t('socialPromotion.affirmation')}
        checked={checked}
        onChange={onChange}
        disabled={disabled}
      >
        {t('socialPromotion.affirmation')}
      </ConsentCheckbox>
      <TextLink
        link
        align="start"
        label={t('socialPromotion.details')}
        onPress={() => openDocument(CONSENT_LEGAL_URLS.terms)}
      />
    </View>
  )
}
