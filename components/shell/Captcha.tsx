import ConfirmHcaptcha from '@hcaptcha/react-native-hcaptcha'
import { useEffect, useImperativeHandle, useRef, type ComponentProps, type Ref } from 'react'

import { settings } from '@/lib/core/settings'
import {
  CAPTCHA_LIMIT_MS,
  classifyHcaptchaMessage,
  HCAPTCHA_SITE_KEY,
  type CaptchaHandle,
} from '@/lib/shell/captcha'

type WidgetMessage = Parameters<ComponentProps<typeof ConfirmHcaptcha>['onMessage']>[0]

/** Invisible at first: the widget only covers the screen while a token is being requested. */
export function Captcha({ ref }: { ref: Ref<CaptchaHandle> }) {
  const widget = useRef<ConfirmHcaptcha>(null)
  const answer = useRef<((token: string | null) => void) | null>(null)
  const limit = useRef<ReturnType<typeof setTimeout>>(undefined)

  function settle(token: string | null) {
    clearTimeout(limit.current)
    const waiting = answer.current
    answer.current = null
    waiting?.(token)
  }

  function finish(token: string | null) {
    widget.current?.hide()
    settle(token)
  }

  useImperativeHandle(ref, () => ({
    getToken: () =>
      new Promise((resolve) => {
        settle(null)
        answer.current = resolve
        limit.current = setTimeout(() => finish(null), CAPTCHA_LIMIT_MS)
        widget.current?.show()
      }),
  }))

  useEffect(
    () => () => {
      clearTimeout(limit.current)
      answer.current?.(null)
      answer.current = null
    },
    [],
  )

  function onMessage({ nativeEvent, success, markUsed }: WidgetMessage) {
    const outcome = classifyHcaptchaMessage(nativeEvent.data, success)
    if (outcome.kind === 'ignore') return
    if (outcome.kind === 'failed') return finish(null)
    // Otherwise the widget reports the token as expired later on.
    markUsed?.()
    finish(outcome.token)
  }

  return (
    <ConfirmHcaptcha
      ref={widget}
      siteKey={HCAPTCHA_SITE_KEY}
      baseUrl={settings.hcaptchaBaseUrl}
      size="invisible"
      onMessage={onMessage}
    />
  )
}
