import * as Notifications from 'expo-notifications'
import { useRouter } from 'expo-router'
import { useEffect, useEffectEvent, useRef, useState } from 'react'

import { notificationRoute, notificationsFallbackRoute } from '@/lib/account/notificationRoutes'
import { invalidateRouteData } from '@/lib/account/notifications'
import { useGuestMode } from '@/lib/core/session/session'

import { getActiveConversation } from '@/lib/shell/activeConversation'

type Shown = Pick<Notifications.Notification, 'request'>

export function isChatNotification({ request }: Shown, conversationId: string): boolean {
  const { data } = request.content
  return data?.type === 'chat' && data.conversation_id === conversationId
}

/** Removes a conversation's messages from the phone's notifications. */
export async function dismissChatNotifications(conversationId: string): Promise<void> {
  try {
    const shown = await Notifications.getPresentedNotificationsAsync()
    await Promise.all(
      shown
        .filter((notification) => isChatNotification(notification, conversationId))
        .map(({ request }) => Notifications.dismissNotificationAsync(request.identifier)),
    )
  } catch {
    // They stay until the member swipes them away.
  }
}

/** The latest tap on a notification, the one that started the app included. */
function useLatestTap() {
  const [tap, setTap] = useState(() => Notifications.getLastNotificationResponse())
  useEffect(() => {
    const taps = Notifications.addNotificationResponseReceivedListener(setTap)
    return () => taps.remove()
  }, [])
  return tap
}

/** Opens what a tapped notification is about, as soon as the member is ready. */
export function useNotificationTaps(): void {
  const router = useRouter()
  const tap = useLatestTap()
  const { isMemberReady } = useGuestMode()
  const handled = useRef<string>(undefined)

  const open = useEffectEvent(({ content }: Notifications.NotificationRequest) => {
    const data = content.data ?? {}
    const { type, conversation_id: conversationId } = data
    if (typeof type !== 'string' || !type) return
    if (type !== 'chat') {
      const route = notificationRoute(type, data) ?? notificationsFallbackRoute(type)
      invalidateRouteData(route)
      router.push(route)
    } else if (typeof conversationId === 'string' && conversationId) {
      void dismissChatNotifications(conversationId)
      if (conversationId === getActiveConversation()) return
      router.push({ pathname: '/messages/[id]', params: { id: conversationId } })
    }
  })

  useEffect(() => {
    const request = tap?.notification.request
    if (!isMemberReady || !request || request.identifier === handled.current) return
    handled.current = request.identifier
    // Otherwise, the tap would be handled again if Android recreates the activity.
    Notifications.clearLastNotificationResponse()
    open(request)
  }, [tap, isMemberReady])
}
