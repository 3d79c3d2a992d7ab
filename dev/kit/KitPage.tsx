import { useColorScheme } from 'nativewind'
import { useTranslation } from 'react-i18next'
import { ScrollView, View } from 'react-native'

import { AlertSheetHost } from '@/components/core/AlertSheetHost'
import { Chip } from '@/components/core/Chip'
import { ToastHost } from '@/components/core/ToastHost'
import { APP_LOCALES, LOCALE_NATIVE_NAMES } from '@/lib/core/i18n'
import { useInsets } from '@/lib/core/theme'

import { Categories } from './Categories'
import { Content } from './Content'
import { Controls } from './Controls'
import { Dialogs } from './Dialogs'
import { Row } from './Section'
import { Tokens } from './Tokens'

const SCHEMES = ['light', 'dark'] as const

/**
 * Every shared widget in every state. Set `hosts` where no root layout shows toasts and
 * action lists.
 */
export function KitPage({ hosts = false }: { hosts?: boolean }) {
  const { colorScheme = 'light', setColorScheme } = useColorScheme()
  const { i18n } = useTranslation()
  const { top, bottom } = useInsets()
  return (
    <View className="flex-1 bg-paper">
      <View className="border-b border-line bg-surface px-4 pb-3" style={{ paddingTop: top + 12 }}>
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
      </View>
      <ScrollView contentContainerStyle={{ padding: 16, paddingBottom: bottom + 96 }}>
        <View className="w-full max-w-column gap-12 self-center">
          <Tokens />
          <Controls />
          <Dialogs />
          <Categories />
          <Content />
        </View>
      </ScrollView>
      {hosts && <AlertSheetHost />}
      {hosts && <ToastHost />}
    </View>
  )
}
