import { useRouter } from 'expo-router'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { Pressable, ScrollView, Text, View } from 'react-native'

import { Button } from '@/components/core/Button'
import { Card } from '@/components/core/Card'
import { EmptyState } from '@/components/core/EmptyState'
import { ListFailed } from '@/components/core/lists/ListFailed'
import { ListFooter } from '@/components/core/lists/ListFooter'
import { SheetRows } from '@/components/core/lists/SheetRows'
import { Sheet } from '@/components/core/Sheet'
import { Spinner } from '@/components/core/Spinner'
import { StoredPhoto } from '@/components/core/StoredPhoto'
import { TradeRow } from '@/components/market/TradeRow'
import { fetchNextPageOnce, listView } from '@/lib/core/lists/pagedList'
import { useLiveText } from '@/lib/core/texts/liveText'
import { ntd } from '@/lib/core/texts/money'
import {
  listingName,
  useAllSiblings,
  useBatchSiblings,
  type BatchSibling,
  type ListingRecord,
} from '@/lib/market/listings'
import { listingStatusLabel } from '@/lib/market/ownListings'

interface BatchBlockProps {
  listing: ListingRecord
  /** Set for guests, who have to sign in to see the other listings. */
  signIn?: () => void
}

/** The other listings of the same batch, and the price for the whole batch. */
export function BatchBlock({ listing, signIn }: BatchBlockProps) {
  const { id, group_id: groupId, listing_groups: group } = listing
  const { t } = useTranslation('listing', { keyPrefix: 'detail' })
  const router = useRouter()
  const { first, count, hasMore } = useBatchSiblings(groupId, id)
  const [isOpen, setIsOpen] = useState(false)
  if (!groupId) return null

  const open = (siblingId: string) =>
    router.replace({ pathname: '/listings/[id]', params: { id: siblingId } })
  return (
    <Card onPress={signIn} className="gap-3 py-4">
      <View className="gap-1 px-4">
        <View className="flex-row flex-wrap items-baseline justify-between gap-x-3">
          <Text accessibilityRole="header" className="text-lg font-bold text-ink">
            {signIn || count === undefined
              ? t('batch.title')
              : t('batch.titleWithCount', { count: count + 1 })}
          </Text>
          {!!group?.take_all_price && (
            <Text className="text-sm font-semibold text-accent">
              {t('batch.takeAllPrice', { amount: ntd(group.take_all_price) })}
            </Text>
          )}
        </View>
        <Text className="text-sm text-muted">
          {signIn ? t('guest.batchSiblings') : t('batch.note')}
        </Text>
      </View>
      {!signIn && first.length > 0 && (
        <ScrollView
          horizontal
          showsHorizontalScrollIndicator={false}
          contentContainerStyle={{ paddingHorizontal: 16, gap: 12 }}
        >
          {first.map((sibling) => (
            <SiblingTile key={sibling.id} sibling={sibling} onPress={() => open(sibling.id)} />
          ))}
        </ScrollView>
      )}
      {hasMore && (
        <Button
          variant="ghost"
          size="sm"
          label={t('batch.seeAll')}
          onPress={() => setIsOpen(true)}
          className="self-center"
        />
      )}
      <SiblingsAllModal
        groupId={groupId}
        excludeId={id}
        open={isOpen}
        onClose={() => setIsOpen(false)}
        onOpen={open}
      />
    </Card>
  )
}

const TILE = 96

function SiblingTile({ sibling, onPress }: { sibling: BatchSibling; onPress: () => void }) {
  const { t } = useTranslation('listing')
  return (
    <Pressable
      accessibilityRole="button"
      onPress={onPress}
      style={{ width: TILE }}
      className="active:opacity-70"
    >
      <StoredPhoto
        bucket="listing-images"
        path={sibling.listing_images[0]?.storage_path}
        size={TILE}
        className="rounded-xl"
      />
      <Text numberOfLines={1} className="mt-1.5 text-xs text-ink">
        {listingName(sibling) ?? t('unnamed')}
      </Text>
      <Text className="text-sm text-ink font-display-medium">{ntd(sibling.price)}</Text>
      <GoneStatus status={sibling.status} />
    </Pressable>
  )
}

/** The status of a listing that isn't for sale any more. */
function GoneStatus({ status }: { status: string }) {
  const statusLabel = useLiveText(listingStatusLabel)
  if (status === 'active') return null
  return <Text className="text-xs font-semibold text-danger">{statusLabel(status)}</Text>
}

interface SiblingsAllModalProps {
  groupId: string
  excludeId: string
  open: boolean
  onClose: () => void
  onOpen: (id: string) => void
}

/** All other listings of a batch. */
function SiblingsAllModal({ groupId, excludeId, open, onClose, onOpen }: SiblingsAllModalProps) {
  const { t } = useTranslation('listing')
  const [chosen, setChosen] = useState<string>()
  const choose = (id: string) => {
    setChosen(id)
    onClose()
  }
  return (
    <Sheet
      scrollsItself
      visible={open}
      onClose={onClose}
      onClosed={() => chosen && onOpen(chosen)}
      title={t('detail.batch.modalTitle')}
      action={<Button label={t('close')} variant="ghost" onPress={onClose} className="-mr-5" />}
    >
      <AllSiblings groupId={groupId} excludeId={excludeId} onChoose={choose} />
    </Sheet>
  )
}

interface AllSiblingsProps {
  groupId: string
  excludeId: string
  onChoose: (id: string) => void
}

function AllSiblings({ groupId, excludeId, onChoose }: AllSiblingsProps) {
  const { t } = useTranslation('listing')
  const query = useAllSiblings(groupId, excludeId)
  const view = listView(query)
  if (view === 'loading') {
    return (
      <View className="py-16">
        <Spinner />
      </View>
    )
  }
  if (view === 'failed') return <ListFailed title={t('detail.loadFailed')} query={query} />
  return (
    <SheetRows onEndReached={() => fetchNextPageOnce(query)}>
      <View className="gap-3 px-5 pt-1">
        {query.data?.map((sibling) => (
          <TradeRow
            key={sibling.id}
            bucket="listing-images"
            path={sibling.listing_images[0]?.storage_path}
            title={listingName(sibling) ?? t('unnamed')}
            onPress={() => onChoose(sibling.id)}
          >
            <Text className="text-base text-ink font-display-medium">{ntd(sibling.price)}</Text>
            <GoneStatus status={sibling.status} />
          </TradeRow>
        ))}
        {query.data?.length === 0 && <EmptyState title={t('detail.batch.modalEmpty')} />}
      </View>
      <ListFooter query={query} />
    </SheetRows>
  )
}
