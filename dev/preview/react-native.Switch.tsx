import type { ComponentType } from 'react'
import type { SwitchProps } from 'react-native'
// @ts-expect-error React Native Web has no types.
import BrowserSwitch from 'react-native-web/dist/exports/Switch/index'

const PlainSwitch = BrowserSwitch as ComponentType<SwitchProps & { activeThumbColor?: unknown }>

/** The browser's switch, whose thumb keeps its colour when it is on. */
export default function Switch(props: SwitchProps) {
  return <PlainSwitch activeThumbColor={props.thumbColor} {...props} />
}
