import { Alert, type AlertButton } from 'react-native'
import { create } from 'zustand'

import { i18n } from '@/lib/core/i18n'

interface Confirmation {
  title: string
  message?: string
  confirmText?: string
  cancelText?: string
  destructive?: boolean
  onConfirm: () => void
}

export function confirmAction({
  title,
  message,
  confirmText = i18n.t('common:action.confirm'),
  cancelText = i18n.t('common:action.cancel'),
  destructive = false,
  onConfirm,
}: Confirmation): void {
  Alert.alert(title, message, [
    { text: cancelText, style: 'cancel' },
    { text: confirmText, style: destructive ? 'destructive' : 'default', onPress: onConfirm },
  ])
}

export interface ActionList {
  title: string
  message?: string
  buttons: AlertButton[]
}

interface ActionListState {
  /** Stays while the sheet slides away. */
  list: ActionList | null
  open: boolean
}

/** What `AlertSheetHost` shows. */
export const useActionList = create<ActionListState>(() => ({ list: null, open: false }))

/** Android's alert has room for three buttons and drops the rest without a word. */
const SYSTEM_ALERT_BUTTONS = 3

export function showAlertActions(
  title: string,
  message: string | undefined,
  buttons: AlertButton[],
): void {
  if (buttons.length <= SYSTEM_ALERT_BUTTONS) Alert.alert(title, message, buttons)
  else useActionList.setState({ list: { title, message, buttons }, open: true })
}
