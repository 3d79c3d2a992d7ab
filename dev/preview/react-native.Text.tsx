import { useEffect, useRef, type ComponentType, type Ref } from 'react'
import type { TextLayoutEvent, TextProps } from 'react-native'
// @ts-expect-error React Native Web has no types.
import BrowserText from 'react-native-web/dist/exports/Text/index'

interface Props extends TextProps {
  ref?: Ref<HTMLElement>
}
const PlainText = BrowserText as ComponentType<Props>

/** The browser's text, which also tells how many lines it takes. */
export default function Text(props: Props) {
  return props.onTextLayout ? <MeasuredText {...props} /> : <PlainText {...props} />
}

function MeasuredText({ onTextLayout, ref: _ref, ...text }: Props) {
  const element = useRef<HTMLElement>(null)
  useEffect(() => {
    if (!element.current) return
    const { clientHeight } = element.current
    const count = Math.round(
      clientHeight / parseFloat(getComputedStyle(element.current).lineHeight),
    )
    const lines = Array.from({ length: count }, () => ({}))
    onTextLayout?.({ nativeEvent: { lines } } as TextLayoutEvent)
  })
  return <PlainText {...text} ref={element} />
}
