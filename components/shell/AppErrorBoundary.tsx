import { Component, type ErrorInfo, type PropsWithChildren } from 'react'
import { View } from 'react-native'

import { Button } from '@/components/core/Button'
import { CentredText } from '@/components/core/CentredText'
import { reportBackgroundFailure } from '@/lib/core/texts/errors'
import { i18n } from '@/lib/core/texts/i18n'

/** Shows a message and a retry when a screen fails to render, instead of an empty app. */
export class AppErrorBoundary extends Component<PropsWithChildren, { hasError: boolean }> {
  override state = { hasError: false }

  static getDerivedStateFromError() {
    return { hasError: true }
  }

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo) {
    reportBackgroundFailure(error, `AppErrorBoundary caught render error: ${componentStack ?? ''}`)
  }

  reset = () => this.setState({ hasError: false })

  override render() {
    if (!this.state.hasError) return this.props.children
    return (
      <View className="flex-1 items-center justify-center gap-2 bg-paper px-8">
        <CentredText accessibilityRole="header" className="text-xl font-bold text-ink">
          {i18n.t('common:errorBoundary.title')}
        </CentredText>
        <CentredText className="max-w-80 text-sm text-muted">
          {i18n.t('common:errorBoundary.body')}
        </CentredText>
        <Button
          label={i18n.t('common:errorBoundary.reload')}
          onPress={this.reset}
          className="mt-4"
        />
      </View>
    )
  }
}
