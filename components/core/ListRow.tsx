import type { PropsWithChildren, ReactNode } from 'react'
import { Pressable, Text, View } from 'react-native'

import { Icon, type IconName } from '@/components/core/Icon'

/** `children` are further lines below the subtitle. */
interface ListRowProps extends PropsWithChildren {
  title: string
  subtitle?: string | null
  /** Cuts long texts instead of wrapping them: for names that members chose. */
  oneLine?: boolean | 'title'
  icon?: IconName
  /** In place of the icon: an avatar, a thumbnail. */
  left?: ReactNode
  /** At the end of the row. By default, a chevron if it has `onPress` and isn't `destructive`. */
  right?: ReactNode
  onPress?: () => void
  /** Makes the row a checkbox, and tells whether it is checked. */
  checked?: boolean
  /** Makes the row a radio button instead of a checkbox. */
  radio?: boolean
  destructive?: boolean
  disabled?: boolean
  /** Draws a line under the row; leave it out for the last one. */
  divider?: boolean
}

/** A line of a list or a menu, usually inside `<Card className="">`. */
export function ListRow({
  title,
  subtitle,
  oneLine = false,
  icon,
  left,
  right,
  onPress,
  checked,
  radio = false,
  destructive = false,
  disabled = false,
  divider = false,
  children,
}: ListRowProps) {
  const color = destructive ? 'text-danger' : 'text-ink'
  const row = `min-h-14 flex-row items-center gap-3 px-4 py-2.5 ${divider ? 'border-b border-line' : ''} ${disabled ? 'opacity-40' : ''}`
  const content = (
    <>
      {left ??
        (icon && (
          <Icon name={icon} size={22} className={destructive ? 'text-danger' : 'text-accent'} />
        ))}
      <View className="min-w-0 flex-1">
        <Text
          numberOfLines={oneLine ? 1 : undefined}
          className={`text-base ${oneLine ? 'font-semibold' : ''} ${color}`}
        >
          {title}
        </Text>
        {!!subtitle && (
          <Text numberOfLines={oneLine === true ? 1 : undefined} className="text-sm text-muted">
            {subtitle}
          </Text>
        )}
        {children}
      </View>
      {right ??
        (onPress && !destructive && (
          <Icon name="chevron-forward" size={18} className="text-tabInactive" />
        ))}
    </>
  )
  if (!onPress) return <View className={row}>{content}</View>
  return (
    <Pressable
      accessibilityRole={radio ? 'radio' : checked === undefined ? 'button' : 'checkbox'}
      accessibilityState={{ checked, disabled }}
      disabled={disabled}
      onPress={onPress}
      className={`${row} active:bg-muted/10`}
    >
      {content}
    </Pressable>
  )
}
