import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { Text, View } from 'react-native'

import { Avatar } from '@/components/core/Avatar'
import { EmptyState } from '@/components/core/EmptyState'
import { PagedList } from '@/components/core/lists/PagedList'
import { Page } from '@/components/core/Page'
import { SegmentedControl } from '@/components/core/SegmentedControl'
import { UnderlineTab } from '@/components/core/UnderlineTab'
import { OwnOrders } from '@/components/group-orders/OwnOrders'
import { DealStatusPill } from '@/components/market/DealStatusPill'
import { OwnAuctions } from '@/components/market/OwnAuctions'
import { TradeRow } from '@/components/market/TradeRow'
import { useGuardedPush } from '@/lib/core/screens/guardedPush'
import { useLiveText } from '@/lib/core/texts/liveText'
import { ntd } from '@/lib/core/texts/money'
import { personName } from '@/lib/core/texts/people'
import { listingDisplayName, useMyDeals, type DealRecord, type DealRole } from '@/lib/market/deals'

const PANES = ['listings', 'groupOrders', 'auctions'] as const

/** Everything that the member trades: deals, and the group orders and auctions they run. */
export function MyDeals() {
  const { t } = useTranslation('deal')
  const [pane, setPane] = useState<(typeof PANES)[number]>('listings')
  return (
    <Page noScroll title={t('myDeals')}>
      <View accessibilityRole="tablist" className="flex-row border-b border-line bg-surface">
        {PANES.map((name) => (
          <UnderlineTab
            key={name}
            className="flex-1"
            label={t(`tab.${name}`)}
            selected={name === pane}
            onPress={() => setPane(name)}
          />
        ))}
      </View>
      {pane === 'listings' ? <Deals /> : <OwnPane key={pane} pane={pane} />}
    </Page>
  )
}

function Deals() {
  const { t } = useTranslation('deal')
  const [role, setRole] = useState<DealRole>('buyer')
  // Loads both lists, so that switching to the other one is instant.
  const lists = { buyer: useMyDeals('buyer'), seller: useMyDeals('seller') }
  return (
    <>
      <SegmentedControl
        className="mx-4 mt-3"
        options={[
          { value: 'buyer', label: t('tab.buying') },
          { value: 'seller', label: t('tab.selling') },
        ]}
        value={role}
        onChange={setRole}
      />
      <PagedList
        key={role}
        {...lists[role]}
        renderItem={({ item }) => <DealRow deal={item} role={role} />}
        empty={
          role === 'buyer' ? (
            <EmptyState title={t('list.emptyBuyingTitle')} hint={t('list.emptyBuyingHint')} />
          ) : (
            <EmptyState title={t('list.emptySellingTitle')} hint={t('list.emptySellingHint')} />
          )
        }
        failed={{ title: t('loadFailed.title'), hint: t('loadFailed.hint') }}
        retryMore={t('loadFailed.retryMore')}
      />
    </>
  )
}

function DealRow({ deal, role }: { deal: DealRecord; role: DealRole }) {
  const { t } = useTranslation('deal')
  const push = useGuardedPush()
  const nameOf = useLiveText(personName)
  const titleOf = useLiveText(listingDisplayName)
  const party = role === 'buyer' ? deal.seller : deal.buyer
  const name = nameOf(party, t('partyFallback'))
  const price = deal.agreed_price ?? deal.listings?.price
  return (
    <TradeRow
      bucket="listing-images"
      path={deal.listings?.listing_images[0]?.storage_path}
      title={titleOf(deal.listings)}
      onPress={() => push({ pathname: '/deals/[id]', params: { id: deal.id } })}
    >
      <View className="flex-row flex-wrap items-center gap-x-2">
        {price !== undefined && (
          <Text className="text-base text-ink font-display-medium">{ntd(price)}</Text>
        )}
        <DealStatusPill status={deal.status} />
      </View>
      <View className="flex-row items-center gap-1.5">
        <Avatar
          size={18}
          path={party?.avatar_url}
          name={name}
          seed={party?.id ?? deal.id}
          kind={party ? 'user' : 'deleted'}
        />
        <Text numberOfLines={1} className="shrink text-sm text-muted">
          {t(role === 'buyer' ? 'list.sellerName' : 'list.buyerName', { name })}
        </Text>
      </View>
    </TradeRow>
  )
}

/** The group orders or auctions that the member runs, or ran. */
function OwnPane({ pane }: { pane: 'groupOrders' | 'auctions' }) {
  const { t } = useTranslation('deal')
  const [when, setWhen] = useState<'active' | 'history'>('active')
  const List = pane === 'auctions' ? OwnAuctions : OwnOrders
  return (
    <>
      <SegmentedControl
        className="mx-4 mt-3"
        options={[
          { value: 'active', label: t('tab.active') },
          { value: 'history', label: t('tab.history') },
        ]}
        value={when}
        onChange={setWhen}
      />
      <List key={when} when={when} />
    </>
  )
}
