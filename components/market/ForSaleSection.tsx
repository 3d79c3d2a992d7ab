import { useState, type ReactElement } from 'react'
import { useTranslation } from 'react-i18next'
import { Pressable, ScrollView, Text, View } from 'react-native'

import { EmptyState } from '@/components/core/EmptyState'
import { RetryLine } from '@/components/core/lists/ListFooter'
import { PagedList } from '@/components/core/lists/PagedList'
import { Sheet } from '@/components/core/Sheet'
import { Spinner } from '@/components/core/Spinner'
import { StoredPhoto } from '@/components/core/StoredPhoto'
import { TextLink } from '@/components/core/TextLink'
import { listView } from '@/lib/core/lists/pagedList'
import { useClosing } from '@/lib/core/screens/closing'
import { useGuardedPush } from '@/lib/core/screens/guardedPush'
import { useLiveText } from '@/lib/core/texts/liveText'
import { ntd } from '@/lib/core/texts/money'
import { conditionText } from '@/lib/market/condition'
import { useAllItemListings, useItemListings, type ForSaleRow } from '@/lib/market/itemListings'
import { isPublicMarketUnavailable } from '@/lib/market/publicListings'

interface ForSaleSectionProps {
  catalogItemId: string
  /** Members see the listings of all these versions, guests only those of `catalogItemId`. */
  versionIds: readonly string[]
  /** The names of the versions by their ids; null if the listings need none. */
  labels: ReadonlyMap<string, string> | null
  /** Shown in place of the listings when the market is closed to guests. */
  forbidden: ReactElement
}

/**
 * The listings of a product: the cheapest first for members, the newest first for guests. Hidden
 * while there are none.
 */
export function ForSaleSection({ forbidden, ...offer }: ForSaleSectionProps) {
  const { catalogItemId, versionIds, labels } = offer
  const { t } = useTranslation('catalog', { keyPrefix: 'item' })
  const { query, total } = useItemListings(catalogItemId, versionIds)
  const [showsAll, setShowsAll] = useState(false)
  const push = useGuardedPush()
  const view = listView(query)
  const rows = query.data?.rows ?? []
  if (view === 'rows' && !rows.length) return null
  if (view === 'failed' && isPublicMarketUnavailable(query.error)) return forbidden
  return (
    <View className="gap-1">
      <View className="min-h-11 flex-row items-center justify-between gap-3">
        <Text accessibilityRole="header" className="shrink text-lg font-bold text-ink">
          {view === 'rows' ? t('forSaleCount', { n: total ?? rows.length }) : t('forSale')}
        </Text>
        {(total ?? 0) > rows.length && (
          <TextLink align="end" label={t('seeAll')} onPress={() => setShowsAll(true)} />
        )}
      </View>
      {view === 'loading' ? (
        <Spinner />
      ) : view === 'failed' ? (
        <RetryLine text={t('sectionLoadFailed')} onPress={query.refetch} />
      ) : (
        <ScrollView
          horizontal
          showsHorizontalScrollIndicator={false}
          className="-mx-4"
          contentContainerClassName="gap-3 px-4"
        >
          {rows.map((row) => (
            <View key={row.id} className="w-28">
              <ForSaleTile
                row={row}
                labels={labels}
                onPress={() => push({ pathname: '/listings/[id]', params: { id: row.id } })}
              />
            </View>
          ))}
        </ScrollView>
      )}
      {showsAll && <ForSaleAllModal {...offer} onClose={() => setShowsAll(false)} />}
    </View>
  )
}

interface ForSaleTileProps extends Pick<ForSaleSectionProps, 'labels'> {
  row: ForSaleRow
  onPress: () => void
}

function ForSaleTile({ row, labels, onPress }: ForSaleTileProps) {
  const condition = useLiveText(conditionText)(row.condition)
  const label = row.versionId && labels?.get(row.versionId)
  return (
    <Pressable accessibilityRole="button" onPress={onPress} className="active:opacity-70">
      <StoredPhoto bucket="listing-images" path={row.thumb} className="rounded-xl" />
      <Text numberOfLines={1} className="mt-1.5 text-sm text-ink font-display-medium">
        {ntd(row.price)}
      </Text>
      {[condition, label].filter(Boolean).map((text) => (
        <Text key={text} numberOfLines={1} className="text-xs text-muted">
          {text}
        </Text>
      ))}
    </Pressable>
  )
}

interface ForSaleAllModalProps extends Omit<ForSaleSectionProps, 'forbidden'> {
  onClose: () => void
}

/** All listings of a product. Open while it is mounted. */
function ForSaleAllModal({ catalogItemId, versionIds, labels, onClose }: ForSaleAllModalProps) {
  const { t } = useTranslation('catalog', { keyPrefix: 'item' })
  const { close, sheet } = useClosing(onClose)
  const push = useGuardedPush()
  const open = (id: string) =>
    close(() => {
      onClose()
      push({ pathname: '/listings/[id]', params: { id } })
    })
  return (
    <Sheet tall {...sheet} onClose={() => close()} title={t('forSale')}>
      <PagedList
        query={useAllItemListings(catalogItemId, versionIds)}
        columns={3}
        empty={<EmptyState title={t('forSaleEmpty')} />}
        failed={{ title: t('sectionLoadFailed') }}
        renderItem={({ item }) => (
          <ForSaleTile row={item} labels={labels} onPress={() => open(item.id)} />
        )}
      />
    </Sheet>
  )
}
