import { useTranslation } from 'react-i18next'
import { Alert, Pressable, Text, View } from 'react-native'

import { Icon } from '@/components/core/Icon'
import { APP_LOCALES, i18n, LOCALE_NATIVE_NAMES, type AppLocale } from '@/lib/core/texts/i18n'
import { useLocalePref } from '@/lib/core/texts/language'

/** The app's languages as chips, for screens that come before the settings can be reached. */
export function LanguageSwitcher() {
  const { t } = useTranslation('settings')
  const current = useLocalePref((state) => state.locale)
  const setPref = useLocalePref((state) => state.setPref)

  async function choose(locale: AppLocale) {
    if (await setPref(locale)) return
    // Not `t`, which still translates into the previous language.
    Alert.alert(i18n.t('settings:language.section'), i18n.t('settings:language.saveFailed'))
  }

  return (
    <View
      className="flex-row flex-wrap items-center justify-center gap-2"
      accessibilityRole="radiogroup"
      accessibilityLabel={t('language.section')}
    >
      <Icon name="globe-outline" size={16} className="text-muted" />
      {APP_LOCALES.map((locale) => {
        const selected = locale === current
        return (
          <Pressable
            key={locale}
            className="min-h-11 justify-center px-2"
            hitSlop={6}
            accessibilityRole="radio"
            accessibilityState={{ selected }}
            accessibilityLabel={LOCALE_NATIVE_NAMES[locale]}
            onPress={() => choose(locale)}
          >
            <Text className={selected ? 'text-sm font-bold text-accent' : 'text-sm text-muted'}>
              {LOCALE_NATIVE_NAMES[locale]}
            </Text>
          </Pressable>
        )
      })}
    </View>
  )
}
