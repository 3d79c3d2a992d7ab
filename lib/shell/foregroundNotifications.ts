import * as Notifications from 'expo-notifications'
import { AppState } from 'react-native'

import { getActiveConversation } from '@/lib/shell/activeConversation'
import { isChatNotification } from '@/lib/shell/notificationTaps'

/** Shows notifications while the app is open, except for messages of the chat on the screen. */
export function showForegroundNotifications(): void {
  Notifications.setNotificationHandler({
    handleNotification: async (notification) => {
      // For a moment after the member has left the app, Android still asks.
      const conversation = AppState.currentState === 'background' ? null : getActiveConversation()
      const isNew = !conversation || !isChatNotification(notification, conversation)
      return {
        shouldShowBanner: isNew,
        shouldShowList: isNew,
        shouldPlaySound: isNew,
        shouldSetBadge: false,
      }
    },
  })
}
