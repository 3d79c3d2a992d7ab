import type { PropsWithChildren, ReactNode } from 'react'
import { Pressable, ScrollView, Text, View } from 'react-native'

import { Card } from '@/components/core/Card'
import { Icon } from '@/components/core/Icon'
import { StoredPhoto } from '@/components/core/StoredPhoto'
import { Tag } from '@/components/core/Tag'
import type { PublicBucket } from '@/lib/core/images/imageAddresses'

/** `children` are the lines below the title. */
interface TradeRowProps extends PropsWithChildren {
  bucket: PublicBucket
  /** Of its picture; a tinted square stands in for none. */
  path: string | null | undefined
  title: string
  /** How many it may take. */
  titleLines?: 1 | 2
  /** Beside the title. */
  tag?: string | false | null
  /** Above the title; it sets the card apart from the others. */
  highlight?: string | false
  onPress?: () => void
  /** For a card that stands alone: shows that it leads somewhere. */
  chevron?: boolean
  /** Below the row and pressed by itself: buttons. */
  footer?: ReactNode
}

/** Anything that is traded, as a card of a list. */
export function TradeRow({
  bucket,
  path,
  title,
  titleLines = 1,
  tag,
  highlight,
  onPress,
  chevron = false,
  footer,
  children,
}: TradeRowProps) {
  return (
    <Card className="">
      <Pressable
        accessibilityRole={onPress && 'button'}
        disabled={!onPress}
        onPress={onPress}
        className={`flex-row items-center gap-3 p-3 active:opacity-70 ${highlight ? 'bg-accent/10' : ''}`}
      >
        <StoredPhoto bucket={bucket} path={path} size={64} />
        <View className="min-w-0 flex-1 gap-0.5">
          {!!highlight && <Text className="text-xs font-semibold text-accent">{highlight}</Text>}
          <View className="flex-row items-center gap-2">
            <Text numberOfLines={titleLines} className="shrink text-base font-semibold text-ink">
              {title}
            </Text>
            {!!tag && <Tag label={tag} />}
          </View>
          {children}
        </View>
        {chevron && onPress && (
          <Icon name="chevron-forward" size={18} className="text-tabInactive" />
        )}
      </Pressable>
      {footer && <View className="px-3 pb-3">{footer}</View>}
    </Card>
  )
}

interface RowButtonsProps extends PropsWithChildren {
  /** Stays in view while the others scroll. */
  last?: ReactNode
}

/** For the footer: small buttons in one line, which scrolls when they don't fit. */
export const RowButtons = ({ last, children }: RowButtonsProps) => (
  // Out to the edges of the card.
  <View className="-mx-3 flex-row justify-between">
    <ScrollView
      horizontal
      persistentScrollbar
      className="shrink grow-0"
      contentContainerClassName="gap-2 px-3"
    >
      {children}
    </ScrollView>
    {last}
  </View>
)
