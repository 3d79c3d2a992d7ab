import '@/global.css'

import { AppErrorBoundary } from '@/components/shell/AppErrorBoundary'
import { AppRoot } from '@/components/shell/AppRoot'
import { startCrashReporting } from '@/lib/shell/crashReporting'
import { showForegroundNotifications } from '@/lib/shell/foregroundNotifications'

startCrashReporting()
showForegroundNotifications()

export default function RootLayout() {
  return (
    <AppErrorBoundary>
      <AppRoot />
    </AppErrorBoundary>
  )
}
