import { Trans, useTranslation } from 'react-i18next'
import { Text, View } from 'react-native'

import { Card } from '@/components/core/Card'
import { Sheet } from '@/components/core/Sheet'
import { COLLECTION_TABS } from '@/lib/collection/items'
import {
  catLabel,
  collectionBrandLabel,
  collectionScaleLabel,
  percentOf,
  type CollectionStatsRecord,
} from '@/lib/collection/stats'
import { hexOf } from '@/lib/core/categories/categoryStore'
import { useLiveText } from '@/lib/core/texts/liveText'
import { ntd } from '@/lib/core/texts/money'
import { boxConditionLabel } from '@/lib/core/texts/options'

/** The main statistics of a collection; a tap opens all of them. */
export function StatsCard({
  stats,
  onPress,
}: {
  stats: CollectionStatsRecord
  onPress: () => void
}) {
  const { t } = useTranslation('collection', { keyPrefix: 'summary' })
  const categoryName = useLiveText(catLabel)
  const { openedPct, topCats, pricedCount } = stats
  const shares = [
    openedPct !== null && t('opened', { pct: openedPct }),
    topCats.length > 0 &&
      t('topCats', {
        list: topCats.map(([key, count]) => `${categoryName(key)} ${count}`).join(t('itemSep')),
      }),
  ].filter(Boolean)
  return (
    <Card onPress={onPress} className="gap-3 p-4">
      <View className="flex-row">
        <Stat value={stats.total} label={t('total')} />
        <Stat value={stats.haveCount} label={t('have')} />
        <Stat value={stats.wantedCount} label={t('wanted')} />
      </View>
      <View className="gap-0.5">
        <Text className="text-sm text-muted">
          <Trans
            t={t}
            i18nKey={pricedCount ? 'spentPriced' : 'spentUnpriced'}
            values={{ amount: ntd(stats.totalSpent), n: pricedCount }}
            components={{ amt: <Text className="text-accent font-display-medium" /> }}
          />
        </Text>
        {shares.length > 0 && (
          <Text className="text-sm text-muted">{shares.join(t('partSep'))}</Text>
        )}
      </View>
      <Text className="text-sm font-semibold text-accent">{t('viewAll')}</Text>
    </Card>
  )
}

function Stat({ value, label }: { value: number | string; label: string }) {
  return (
    <View className="flex-1 gap-0.5">
      <Text className="text-2xl text-ink font-display">{value.toLocaleString()}</Text>
      <Text className="text-xs text-muted">{label}</Text>
    </View>
  )
}

interface CollectionStatsModalProps {
  open: boolean
  onClose: () => void
  stats: CollectionStatsRecord
}

const BRANDS_SHOWN = 8

/** All statistics of a collection. */
export function CollectionStatsModal({ open, onClose, stats }: CollectionStatsModalProps) {
  const { t } = useTranslation('collection')
  const categoryName = useLiveText(catLabel)
  const brandName = useLiveText(collectionBrandLabel)
  const scaleName = useLiveText(collectionScaleLabel)
  const conditionName = useLiveText(boxConditionLabel)
  const { total, openedPct, avgPrice, pricedCount: n, byCondition, byScale = [] } = stats
  const brands = stats.byBrand.slice(0, BRANDS_SHOWN)
  const boxes = byCondition.reduce((sum, [, count]) => sum + count, 0)
  return (
    <Sheet tall scrollsItself={false} visible={open} onClose={onClose} title={t('stats.title')}>
      <View className="gap-6 px-5 pt-2">
        <Section title={t('stats.composition', { n: total })}>
          <View className="flex-row gap-2">
            {COLLECTION_TABS.map((status) => (
              <Stat key={status} value={stats.byStatus[status]} label={t(`status.${status}`)} />
            ))}
          </View>
        </Section>
        <Section title={t('stats.amount')}>
          <View>
            <Text className="text-sm text-muted">{t('stats.totalSpent')}</Text>
            <Text className="text-3xl text-accent font-display">{ntd(stats.totalSpent)}</Text>
            <Text className="text-xs text-muted">
              {n < total
                ? t('stats.pricedOfHint', { n, total })
                : t('stats.pricedOf', { n, total })}
            </Text>
          </View>
          {avgPrice !== null && (
            <View className="flex-row gap-2">
              <Stat value={ntd(avgPrice)} label={t('stats.avgPrice')} />
              <Stat value={ntd(stats.maxPrice ?? 0)} label={t('stats.maxPrice')} />
            </View>
          )}
        </Section>
        <Section
          title={
            openedPct === null
              ? t('stats.boxCondition')
              : t('stats.boxConditionOpened', { pct: openedPct })
          }
        >
          {byCondition.map(([key, count]) => (
            <StatBar key={key} label={conditionName(key)} count={count} total={boxes} />
          ))}
        </Section>
        <Section title={t('stats.byCategory')}>
          {stats.byCategory.map(([key, count]) => (
            <StatBar
              key={key}
              label={categoryName(key)}
              count={count}
              total={total}
              color={hexOf(key)}
            />
          ))}
        </Section>
        <Section title={t('stats.topBrands', { n: brands.length })}>
          {brands.map(([key, count]) => (
            <View key={key} className="flex-row justify-between gap-3">
              <Text numberOfLines={1} className="min-w-0 shrink text-sm text-ink">
                {brandName(key)}
              </Text>
              <Text className="text-sm text-muted">{t('stats.brandCount', { count })}</Text>
            </View>
          ))}
        </Section>
        <Section title={t('stats.byScale')}>
          {byScale.map(([key, count]) => (
            <StatBar key={key} label={scaleName(key)} count={count} total={total} />
          ))}
        </Section>
      </View>
    </Sheet>
  )
}

/** A heading with its content. Hidden when the content is an empty list. */
function Section({ title, children }: { title: string; children: React.ReactNode }) {
  if (Array.isArray(children) && !children.length) return null
  return (
    <View className="gap-3">
      <Text accessibilityRole="header" className="text-lg font-bold text-ink">
        {title}
      </Text>
      {children}
    </View>
  )
}

interface StatBarProps {
  label: string
  count: number
  total: number
  color?: string
}

/** A bar that shows a count as a share of the total. */
function StatBar({ label, count, total, color }: StatBarProps) {
  const { t } = useTranslation('collection')
  const pct = percentOf(count, total)
  return (
    <View className="gap-1.5">
      <View className="flex-row justify-between gap-3">
        <Text className="min-w-0 shrink text-sm text-ink">{label}</Text>
        <Text className="text-sm text-muted">{t('stats.barCountPct', { count, pct })}</Text>
      </View>
      <View className="h-2 overflow-hidden rounded-full bg-line">
        <View
          style={{ width: `${Math.max(2, pct)}%`, backgroundColor: color }}
          className="h-2 rounded-full bg-accent"
        />
      </View>
    </View>
  )
}
