import type { ParseKeys } from 'i18next'
import { useTranslation } from 'react-i18next'
import { View } from 'react-native'

import { Icon } from '@/components/core/Icon'
import { ScreenHeader } from '@/components/core/ScreenHeader'
import { NAMESPACES } from '@/locales/catalogs'

type Texts = typeof NAMESPACES

/** Stands where a screen is still to be built. */
export function ComingScreen({ title }: { title: ParseKeys<Texts> }) {
  const { t } = useTranslation<Texts>(NAMESPACES)
  return (
    <View className="flex-1 bg-paper">
      <ScreenHeader title={t(title)} />
      <View className="flex-1 items-center justify-center">
        <Icon name="construct-outline" size={40} className="text-tabInactive" />
      </View>
    </View>
  )
}
