import '@/global.css'

import { AppErrorBoundary } from '@/components/shell/AppErrorBoundary'
import { AppRoot } from '@/components/shell/AppRoot'
import { startCrashReporting } from '@/lib/shell/crashReporting'
import { showForegroundNotifications } from '@/lib/shell/foregroundNotifications'
import { keepAlerts } from '@/lib/shell/keptAlerts'

startCrashReporting()
keepAlerts()
showForegroundNotifications()

export default function RootLayout() {
  return (
    <AppErrorBoundary>
      <AppRoot />
    </AppErrorBoundary>
  )
}
