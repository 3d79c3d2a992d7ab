import { useTranslation } from 'react-i18next'
import { Keyboard } from 'react-native'

import { TextLink } from '@/components/core/TextLink'
import { useKeyboardVisible } from '@/lib/core/screens/keyboardVisible'

/** A link that closes the keyboard, shown only while it is open. */
export function HideKeyboard() {
  const { t } = useTranslation('collection', { keyPrefix: 'v2' })
  if (!useKeyboardVisible()) return null
  return <TextLink align="end" label={t('dismissKeyboard')} onPress={() => Keyboard.dismiss()} />
}
