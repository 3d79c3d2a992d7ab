import Ionicons from '@expo/vector-icons/Ionicons'
import { isLoaded } from 'expo-font'
import { cssInterop } from 'nativewind'
import type { ComponentProps } from 'react'
import { Text } from 'react-native'

export type IconName = ComponentProps<typeof Ionicons>['name']

const FONT = Ionicons.getFontFamily()
const GLYPHS = Ionicons.getRawGlyphMap()

cssInterop(Ionicons, { className: { target: 'style', nativeStyleToProp: { color: true } } })

interface IconProps {
  name: IconName
  size?: number
  /** Its colour, as a text class. */
  className?: string
  /** A colour value, such as `#ffffff`. Overrides `className`. */
  color?: string
}

/** A decorative icon beside a label. For an icon to press, use `IconButton`. */
export function Icon({ name, size = 20, className = 'text-ink', color }: IconProps) {
  const text = {
    className: color ? undefined : className,
    allowFontScaling: false,
    'aria-hidden': true,
  } as const
  // The library's component loads the font. After that, a plain `Text` with the icon's character is
  // enough, and much faster: a screen has dozens of icons.
  if (!isLoaded(FONT)) return <Ionicons {...text} name={name} size={size} color={color} />
  return (
    <Text
      {...text}
      selectable={false}
      style={{ fontFamily: FONT, fontWeight: 'normal', fontSize: size, ...(color && { color }) }}
    >
      {String.fromCodePoint(Number(GLYPHS[name]))}
    </Text>
  )
}
