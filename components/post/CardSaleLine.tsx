import { useTranslation } from 'react-i18next'
import { Pressable, Text, View } from 'react-native'

import { Icon } from '@/components/core/Icon'
import { ntd } from '@/lib/core/texts/money'

interface CardSaleLineProps {
  forSale: boolean
  /** In whole New Taiwan dollars; null means "price on request". */
  price: number | null
  negotiable: boolean
  isOwn: boolean
  onOpen: () => void
  onEdit: () => void
}

export function CardSaleLine(props: CardSaleLineProps) {
  const { forSale, price, negotiable, isOwn, onOpen, onEdit } = props
  const { t } = useTranslation('feed')
  if (!forSale && !isOwn) return null
  return (
    <View className="flex-row flex-wrap items-center gap-2">
      {forSale && (
        <Pressable
          accessibilityRole="button"
          hitSlop={6}
          onPress={onOpen}
          className="max-w-full flex-row items-center gap-1.5 rounded-full bg-accent/10 px-3 py-1.5 active:opacity-60"
        >
          <Icon name="pricetag" size={14} className="text-accent" />
          <Text className="shrink text-sm font-bold text-accent">
            {t('card.forSale')}
            {price === null ? (
              t('card.priceOnRequest')
            ) : (
              <Text className="font-display-medium">{` ${ntd(price)}`}</Text>
            )}
            {negotiable && t('card.negotiable')}
          </Text>
        </Pressable>
      )}
      {isOwn && (
        <Pressable
          accessibilityRole="button"
          hitSlop={6}
          onPress={onEdit}
          className={`rounded-full border px-3 py-1.5 active:opacity-60 ${
            forSale ? 'border-accent' : 'border-dashed border-muted/60'
          }`}
        >
          <Text className={`text-xs font-semibold ${forSale ? 'text-accent' : 'text-muted'}`}>
            {forSale ? t('card.editPrice') : t('card.markForSale')}
          </Text>
        </Pressable>
      )}
    </View>
  )
}
