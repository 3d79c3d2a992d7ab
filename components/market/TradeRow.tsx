import type { PropsWithChildren, ReactNode } from 'react'
import { Pressable, ScrollView, Text, View } from 'react-native'

import { Card } from '@/components/core/Card'
import { StoredPhoto } from '@/components/core/StoredPhoto'
import { Tag } from '@/components/core/Tag'
import type { PublicBucket } from '@/lib/core/images/imageAddresses'

/** `children` are the lines below the title. */
interface TradeRowProps extends PropsWithChildren {
  bucket: PublicBucket
  /** Of its picture; a tinted square stands in for none. */
  path: string | null | undefined
  title: string
  /** Beside the title. */
  tag?: string | false | null
  /** Above the title; it sets the card apart from the others. */
  highlight?: string | false
  onPress?: () => void
  /** Below the row and pressed by itself: buttons. */
  footer?: ReactNode
}

/** Anything that is traded, as a card of a list. */
export function TradeRow({
  bucket,
  path,
  title,
  tag,
  highlight,
  onPress,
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
            <Text numberOfLines={1} className="shrink text-base font-semibold text-ink">
              {title}
            </Text>
            {!!tag && <Tag label={tag} />}
          </View>
          {children}
        </View>
      </Pressable>
      {footer && <View className="px-3 pb-3">{footer}</View>}
    </Card>
  )
}

/** For the footer: small buttons in one line, which scrolls when they don't fit. */
export const RowButtons = ({ children }: PropsWithChildren) => (
  <ScrollView
    horizontal
    showsHorizontalScrollIndicator={false}
    // Out to the edges of the card.
    className="-mx-3"
    contentContainerClassName="gap-2 px-3"
  >
    {children}
  </ScrollView>
)
