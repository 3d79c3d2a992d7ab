import * as Notifications from 'expo-notifications'

import { getActiveConversation } from '@/lib/shell/activeConversation'
import { isChatNotification } from '@/lib/shell/notificationTaps'

/** Shows notifications while the app is open, except for messages of the chat on the screen. */
export function showForegroundNotifications(): void {
  Notifications.setNotificationHandler({
    handleNotification: async (notification) => {
      const conversation = getActiveConversation()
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
