import type { ReactNode } from 'react'
import { useTranslation } from 'react-i18next'

import { Card } from '@/components/core/Card'

import { ConsentCheckbox } from '@/components/shell/ConsentCheckbox'
import { SocialPromotionConsent } from '@/components/shell/SocialPromotionConsent'

interface ConsentChoicesProps {
  form: {
    termsAccepted: boolean
    setTermsAccepted: (accepted: boolean) => void
    promotion: boolean
    setPromotion: (allowed: boolean) => void
  }
  termsDisabled: boolean
  promotionDisabled: boolean
  /** What the member agrees to. */
  children: ReactNode
}

/** Checkboxes for the terms, which are required, and for promotion, which is optional. */
export function ConsentChoices({
  form,
  termsDisabled,
  promotionDisabled,
  children,
}: ConsentChoicesProps) {
  const { t } = useTranslation('auth')
  return (
    <>
      <Card className="px-4 py-1">
        <ConsentCheckbox
          label={t('onboarding.minimal.consentLabel')}
          checked={form.termsAccepted}
          onChange={form.setTermsAccepted}
          disabled={termsDisabled}
        >
          {children}
        </ConsentCheckbox>
      </Card>
      <Card className="px-4 pb-2 pt-4">
        <SocialPromotionConsent
          checked={form.promotion}
          onChange={form.setPromotion}
          disabled={promotionDisabled}
        />
      </Card>
    </>
  )
}
