import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { Pressable, Text, View } from 'react-native'

import { Button } from '@/components/core/Button'
import { stamp } from '@/lib/core/clock'
import { useLiveText } from '@/lib/core/texts/liveText'
import { ntd } from '@/lib/core/texts/money'
import type { PostRecord } from '@/lib/post/postRecords'
import { fmtSaleValue, saleFieldLabel, type RevisionRecord } from '@/lib/post/saleHistory'

interface PostSaleSectionProps {
  post: Pick<PostRecord, 'for_sale' | 'sale_price' | 'sale_negotiable'>
  isAuthor: boolean
  /** The latest first. */
  saleRevisions: readonly RevisionRecord[] | undefined
  onEditSale: () => void
  onBuy: () => void
  buyPending: boolean
}

/** Shows whether a post is for sale, its price and its price history. */
export function PostSaleSection(props: PostSaleSectionProps) {
  const { post, isAuthor, saleRevisions, onEditSale, onBuy, buyPending } = props
  const { t } = useTranslation('listing', { keyPrefix: 'postSale' })
  if (!post.for_sale) {
    if (!isAuthor) return null
    return (
      <Pressable
        accessibilityRole="button"
        onPress={onEditSale}
        className="min-h-11 items-center justify-center rounded-xl border border-dashed border-muted/60 px-4 py-2 active:opacity-60"
      >
        <Text className="text-sm font-semibold text-muted">{t('setSale')}</Text>
      </Pressable>
    )
  }
  return (
    <View className="gap-2">
      <View className="flex-row flex-wrap items-center gap-3 rounded-2xl bg-accent/10 p-4">
        {/* With `shrink`, Android would squeeze the price instead of moving the button below it. */}
        <View className="grow gap-0.5">
          <Text className="text-xs font-semibold text-accent">{t('onSale')}</Text>
          <Text className="text-2xl text-ink font-display">
            {post.sale_price === null ? t('priceNegotiable') : ntd(post.sale_price)}
          </Text>
          {post.sale_negotiable && <Text className="text-sm text-muted">{t('negotiableTag')}</Text>}
        </View>
        {isAuthor ? (
          <Button variant="secondary" label={t('editPrice')} onPress={onEditSale} />
        ) : (
          <Button label={t(buyPending ? 'opening' : 'dm')} disabled={buyPending} onPress={onBuy} />
        )}
      </View>
      <Text className="text-xs text-muted">{t('safetyNotice')}</Text>
      {!isAuthor && <Text className="text-xs text-muted">{t('noRecordNotice')}</Text>}
      {!!saleRevisions?.length && <SaleHistory revisions={saleRevisions} />}
    </View>
  )
}

function SaleHistory({ revisions }: { revisions: readonly RevisionRecord[] }) {
  const { t } = useTranslation('listing', { keyPrefix: 'postSale' })
  const [isExpanded, setIsExpanded] = useState(false)
  const count = revisions.length
  const isLong = count > 1
  return (
    <View className="gap-3 rounded-2xl border border-line p-4">
      <Pressable
        accessibilityRole={isLong ? 'button' : undefined}
        accessibilityState={isLong ? { expanded: isExpanded } : undefined}
        disabled={!isLong}
        hitSlop={8}
        onPress={() => setIsExpanded(!isExpanded)}
        className="flex-row items-center justify-between gap-3 active:opacity-60"
      >
        <Text className="shrink text-sm font-semibold text-ink">
          {t('historyTitle', { count })}
        </Text>
        {isLong && (
          <Text className="text-xs font-semibold text-accent">
            {t(isExpanded ? 'collapse' : 'expandAll')}
          </Text>
        )}
      </Pressable>
      {(isExpanded ? revisions : revisions.slice(0, 1)).map((revision) => (
        <Revision key={revision.id} revision={revision} />
      ))}
      {isLong && !isExpanded && (
        <Pressable
          accessibilityRole="button"
          hitSlop={8}
          onPress={() => setIsExpanded(true)}
          className="self-start active:opacity-60"
        >
          <Text className="text-xs font-semibold text-accent">
            {t('earlierChanges', { count: count - 1 })}
          </Text>
        </Pressable>
      )}
    </View>
  )
}

function Revision({ revision: { created_at, changes } }: { revision: RevisionRecord }) {
  const labelOf = useLiveText(saleFieldLabel)
  const textOf = useLiveText(fmtSaleValue)
  return (
    <View className="gap-0.5">
      <Text className="text-xs text-muted">{stamp(created_at, 'YYYY-MM-DD HH:mm')}</Text>
      {Object.entries(changes).map(([name, { before, after }]) => (
        <Text key={name} className="text-sm text-ink">
          <Text className="font-semibold">{labelOf(name)}</Text>
          {`：${textOf(name, before)} → ${textOf(name, after)}`}
        </Text>
      ))}
    </View>
  )
}
