import { ComingScreen } from '@/components/shell/ComingScreen'

export default function NotificationSettings() {
  return <ComingScreen title="settings:notificationSettings.title" />
}
