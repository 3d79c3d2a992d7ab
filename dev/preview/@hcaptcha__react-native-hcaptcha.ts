import { Component } from 'react'

interface CaptchaMessage {
  nativeEvent: { data: string }
  success: boolean
  markUsed(): void
}

/** A captcha widget that never shows a puzzle. The local backend accepts its tokens. */
export default class ConfirmHcaptcha extends Component<{
  onMessage?: (message: CaptchaMessage) => void
}> {
  private timer?: ReturnType<typeof setTimeout>

  show = () => {
    clearTimeout(this.timer)
    this.timer = setTimeout(() => {
      const data = `preview-captcha-${crypto.randomUUID()}`
      this.props.onMessage?.({ nativeEvent: { data }, success: true, markUsed: () => {} })
    }, 200)
  }

  hide = () => clearTimeout(this.timer)

  componentWillUnmount() {
    this.hide()
  }

  render() {
    return null
  }
}
