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
  /** A colour that comes as a value; wins over the class. */
  color?: string
}

/** A picture beside a label; one that stands alone and is pressed is an `IconButton`. */
export function Icon({ name, size = 20, className = 'text-ink', color }: IconProps) {
  const text = {
    className: color ? undefined : className,
    allowFontScaling: false,
    'aria-hidden': true,
  } as const
  // The library's widget waits for the font. From then on an icon is just a letter of it, which
  // costs a fraction: a screen holds dozens.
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
