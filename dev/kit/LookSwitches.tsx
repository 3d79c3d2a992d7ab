import { useColorScheme } from 'nativewind'
import { useTranslation } from 'react-i18next'

import { Chip } from '@/components/core/Chip'
import { APP_LOCALES, LOCALE_NATIVE_NAMES } from '@/lib/core/texts/i18n'

import { Row } from './Section'

const SCHEMES = ['light', 'dark'] as const

/** Chooses the colour scheme and the language of a preview page. */
export function LookSwitches() {
  const { colorScheme = 'light', setColorScheme } = useColorScheme()
  const { i18n } = useTranslation()
  return (
    <Row>
      {SCHEMES.map((scheme) => (
        <Chip
          key={scheme}
          radio
          icon={scheme === 'light' ? 'sunny' : 'moon'}
          label={scheme}
          selected={scheme === colorScheme}
          onPress={() => setColorScheme(scheme)}
        />
      ))}
      {APP_LOCALES.map((locale) => (
        <Chip
          key={locale}
          radio
          look="soft"
          label={LOCALE_NATIVE_NAMES[locale]}
          selected={locale === i18n.language}
          onPress={() => void i18n.changeLanguage(locale)}
        />
      ))}
    </Row>
  )
}
