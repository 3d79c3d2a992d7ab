import * as Sentry from '@sentry/react-native'
import Constants, { ExecutionEnvironment } from 'expo-constants'

import { setFailureReporter } from '@/lib/core/texts/errors'

import { scrubBreadcrumb, scrubSentryEvent, scrubSpan } from '@/lib/shell/errorScrubbing'

/** Starts crash reporting if the build has a Sentry DSN. */
export function startCrashReporting(): void {
  const dsn: unknown = Constants.expoConfig?.extra?.sentryDsn
  const isPreviewApp = Constants.executionEnvironment === ExecutionEnvironment.StoreClient
  if (typeof dsn !== 'string' || !dsn || isPreviewApp) return

  Sentry.init({
    dsn,
    tracesSampleRate: 0.2,
    enableNativeFramesTracking: true,
    sendDefaultPii: false,
    beforeSend: (event) => {
      delete event.user
      delete event.request?.cookies
      delete event.request?.headers
      return scrubSentryEvent(event)
    },
    beforeSendTransaction: scrubSentryEvent,
    beforeSendSpan: scrubSpan,
    beforeBreadcrumb: scrubBreadcrumb,
  })
  setFailureReporter((error, context, level) =>
    Sentry.captureException(error, { level, extra: { context } }),
  )
}
