import { Text } from 'react-native'

/** Tells that a text field is full, because the platform cuts off further text silently. */
export function LengthLimitNote({ text = '', max = Infinity }: { text?: string; max?: number }) {
  if (text.length < max) return null
  const most = max.toLocaleString()
  return (
    <Text accessibilityLiveRegion="polite" className="text-xs text-danger">
      {`${most} / ${most}`}
    </Text>
  )
}
