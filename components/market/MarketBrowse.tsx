import { useLocalSearchParams } from 'expo-router'
import { useState, type ComponentType } from 'react'
import { useTranslation } from 'react-i18next'
import { View } from 'react-native'

import { Button } from '@/components/core/Button'
import { EmptyState } from '@/components/core/EmptyState'
import { Page } from '@/components/core/Page'
import { SegmentedControl } from '@/components/core/SegmentedControl'
import { GroupOrdersBrowsePane } from '@/components/group-orders/GroupOrdersBrowsePane'
import { AuctionsBrowsePane } from '@/components/market/AuctionsBrowsePane'
import { ListingsBrowsePane } from '@/components/market/ListingsBrowsePane'
import type { MarketPaneProps } from '@/components/market/MarketFilter'
import { useGuestMode } from '@/lib/core/session/session'
import { usePublicAuthAction } from '@/lib/shell/publicAuthAction'

/** What there is to browse, in the order of the tabs. */
const PANES = {
  auctions: AuctionsBrowsePane,
  listings: ListingsBrowsePane,
  group_orders: GroupOrdersBrowsePane,
} as const satisfies Record<string, ComponentType<MarketPaneProps>>
type Tab = keyof typeof PANES
const TABS = Object.keys(PANES) as Tab[]

const LOCKED_TITLES = {
  auctions: 'guest.auctionsLockedTitle',
  group_orders: 'guest.groupOrdersLockedTitle',
} as const

/** The screen on which the market is searched. */
export function MarketBrowse() {
  const { tab } = useLocalSearchParams<{ tab?: string }>()
  // After a sign-in, this same screen gets another `tab`: the new key makes it open that tab.
  return <Market key={tab} tab={tab} />
}

/** The tabs share one search. */
function Market({ tab }: { tab: string | undefined }) {
  const { t } = useTranslation('market')
  const { isGuestReader } = useGuestMode()
  const signInFirst = usePublicAuthAction()
  const [active, setActive] = useState<Tab>(TABS.find((key) => key === tab) ?? 'listings')
  const [search, onSearch] = useState('')
  const [cat, onCat] = useState<string | null>(null)
  const [scale, onScale] = useState<string | null>(null)

  const signInFor = (key: Tab) => signInFirst(`/market/browse?tab=${key}`, () => setActive(key))
  const open = (key: Tab) => (isGuestReader && key !== 'listings' ? signInFor(key) : setActive(key))
  const Pane = PANES[active]
  return (
    <Page noScroll title={t('browse.title')}>
      <SegmentedControl
        options={TABS.map((value) => ({ value, label: t(`tabs.${value}`) }))}
        value={active}
        onChange={(key) => key !== active && open(key)}
        className="mx-4 mt-3"
      />
      <View className="min-h-0 flex-1">
        {isGuestReader && active !== 'listings' ? (
          <EmptyState
            emoji="🔒"
            title={t(LOCKED_TITLES[active])}
            hint={t('guest.lockedHint')}
            action={<Button label={t('guest.signIn')} onPress={() => signInFor(active)} />}
          />
        ) : (
          <Pane
            search={search}
            onSearch={onSearch}
            cat={cat}
            onCat={onCat}
            scale={scale}
            onScale={onScale}
          />
        )}
      </View>
    </Page>
  )
}
