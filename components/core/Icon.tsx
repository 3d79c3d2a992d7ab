import Ionicons from '@expo/vector-icons/Ionicons'
import { cssInterop } from 'nativewind'
import type { ComponentProps } from 'react'

export type IconName = ComponentProps<typeof Ionicons>['name']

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
  return (
    <Ionicons
      name={name}
      size={size}
      className={color ? undefined : className}
      color={color}
      allowFontScaling={false}
      accessibilityElementsHidden
      importantForAccessibility="no"
    />
  )
}
