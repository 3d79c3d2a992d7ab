import * as Notifications from 'expo-notifications'

import { isAppInFront } from '@/lib/core/screens/foreground'

import { getActiveConversation } from '@/lib/shell/activeConversation'
import { isChatNotification } from '@/lib/shell/notificationTaps'

/** Shows notifications while the app is open, except for messages of the chat on the screen. */
export function showForegroundNotifications(): void {
  Notifications.setNotificationHandler({
    handleNotification: async (notification) => {
      // For a moment after the member has left the app, Android still calls this.
      const conversation = isAppInFront() ? getActiveConversation() : null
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
