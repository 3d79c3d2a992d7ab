/**
 * Notifications inside the page. `window.tapNotification(data)` acts as if the member tapped a
 * notification with that data, and `window.receiveNotification(data)` as if one arrived.
 */
interface Notification {
  date: number
  request: {
    identifier: string
    content: { title: string; body: string; data: Record<string, unknown> }
    trigger: null
  }
}
interface Response {
  notification: Notification
  actionIdentifier: string
}
interface Behavior {
  shouldShowBanner?: boolean
  shouldShowList?: boolean
}
interface Handler {
  handleNotification(notification: Notification): Promise<Behavior>
}
type Listener<T> = (value: T) => void

declare global {
  interface Window {
    tapNotification(data: Record<string, unknown>): void
    receiveNotification(data: Record<string, unknown>): void
  }
}

const PERMISSION_KEY = 'preview:notification-permission'

export const DEFAULT_ACTION_IDENTIFIER = 'expo.modules.notifications.actions.DEFAULT'
export const AndroidImportance = { DEFAULT: 5, HIGH: 6, MAX: 7 } as const
export const PermissionStatus = {
  GRANTED: 'granted',
  DENIED: 'denied',
  UNDETERMINED: 'undetermined',
} as const

let handler: Handler | null = null
let lastResponse: Response | null = null
let shown: Notification[] = []
const responseListeners = new Set<Listener<Response>>()
const arrivalListeners = new Set<Listener<Notification>>()

function subscribe<T>(listeners: Set<Listener<T>>, listener: Listener<T>) {
  listeners.add(listener)
  return { remove: () => void listeners.delete(listener) }
}

function makeNotification(data: Record<string, unknown>): Notification {
  const content = { title: String(data.title ?? ''), body: String(data.body ?? ''), data }
  return { date: Date.now(), request: { identifier: crypto.randomUUID(), content, trigger: null } }
}

window.tapNotification = (data) => {
  lastResponse = {
    notification: makeNotification(data),
    actionIdentifier: DEFAULT_ACTION_IDENTIFIER,
  }
  for (const listener of responseListeners) listener(lastResponse)
}

window.receiveNotification = async (data) => {
  const notification = makeNotification(data)
  for (const listener of arrivalListeners) listener(notification)
  const behavior = await handler?.handleNotification(notification)
  if (behavior?.shouldShowList) shown.push(notification)
  if (behavior?.shouldShowBanner) console.info('[preview] notification', data)
}

export function setNotificationHandler(next: Handler | null): void {
  handler = next
}

export async function setNotificationChannelAsync(): Promise<null> {
  return null
}

const permissions = () => {
  const status = localStorage.getItem(PERMISSION_KEY) ?? PermissionStatus.UNDETERMINED
  return { status, granted: status === PermissionStatus.GRANTED, canAskAgain: true }
}

export async function getPermissionsAsync() {
  return permissions()
}

export async function requestPermissionsAsync() {
  localStorage.setItem(PERMISSION_KEY, PermissionStatus.GRANTED)
  return permissions()
}

const deviceId = () => {
  const key = 'preview:device'
  const known = localStorage.getItem(key) ?? crypto.randomUUID()
  localStorage.setItem(key, known)
  return known
}

export async function getDevicePushTokenAsync() {
  return { type: 'android', data: `preview-${deviceId()}` }
}

export async function getExpoPushTokenAsync() {
  return { type: 'expo', data: `ExponentPushToken[preview-${deviceId()}]` }
}

export async function unregisterForNotificationsAsync(): Promise<void> {}

export const addNotificationReceivedListener = (listener: Listener<Notification>) =>
  subscribe(arrivalListeners, listener)

export const addNotificationResponseReceivedListener = (listener: Listener<Response>) =>
  subscribe(responseListeners, listener)

export const getLastNotificationResponse = () => lastResponse

export async function getLastNotificationResponseAsync() {
  return lastResponse
}

export function clearLastNotificationResponse(): void {
  lastResponse = null
}

export async function clearLastNotificationResponseAsync(): Promise<void> {
  lastResponse = null
}

export async function getPresentedNotificationsAsync() {
  return shown
}

export async function dismissNotificationAsync(identifier: string): Promise<void> {
  shown = shown.filter(({ request }) => request.identifier !== identifier)
}

export async function dismissAllNotificationsAsync(): Promise<void> {
  shown = []
}

export async function setBadgeCountAsync(): Promise<boolean> {
  return true
}
