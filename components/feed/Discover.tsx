import { useEffect, useEffectEvent } from 'react'
import { useTranslation } from 'react-i18next'
import { View } from 'react-native'

import { ContestHub } from '@/components/contests/ContestHub'
import { SlidingBar } from '@/components/core/lists/SlidingBar'
import { CatalogResults } from '@/components/feed/CatalogResults'
import { CategoryFilterModal } from '@/components/feed/CategoryFilterModal'
import { FilterChips, ModeTabs, ScaleChips } from '@/components/feed/DiscoverFilters'
import { DiscoverInfoLine } from '@/components/feed/DiscoverInfoLine'
import { DiscoverSearchBar, MarketRow } from '@/components/feed/DiscoverSearchBar'
import { MemberResults } from '@/components/feed/MemberResults'
import { PostResults } from '@/components/feed/PostResults'
import { useContestColors } from '@/lib/contests/look'
import {
  CATEGORY_DISPLAY_GROUPS,
  filterCategoriesByDisplayGroup,
} from '@/lib/core/categories/categories'
import { useCategories } from '@/lib/core/categories/categoryStore'
import { useSlidingHeader } from '@/lib/core/lists/slidingHeader'
import { useDesktopColumn, useDesktopScroll } from '@/lib/core/screens/wideWindow'
import { useLiveText } from '@/lib/core/texts/liveText'
import { useInsets } from '@/lib/core/theme'
import { useDiscoverAnalytics } from '@/lib/feed/discoverAnalytics'
import { useDiscoverControls, type DiscoverControls } from '@/lib/feed/discoverControls'
import { useDiscoverResults } from '@/lib/feed/discoverQueries'

/** The expected height, until the controls have been measured. */
const CONTROLS_HEIGHT = 210

/** The second tab: search and browse posts, contests, the catalog and members. */
export function Discover() {
  const discover = useDiscoverControls()
  const results = useDiscoverResults(discover)
  useDiscoverAnalytics(discover, results)
  const { mode, searchTerm, sort, cat, scale } = discover
  const header = useSlidingHeader(useInsets().top + CONTROLS_HEIGHT)
  const { c } = useContestColors()
  const column = useDesktopColumn()
  const scrollStyle = useDesktopScroll()

  // New results start at the top of their list, where the controls must be visible.
  const showControls = useEffectEvent(header.show)
  useEffect(() => showControls(), [mode, searchTerm, sort, cat, scale])

  const isContests = mode === 'contests'
  const ground = isContests && { backgroundColor: c.bg }
  const hasFilters = mode !== 'users' && !isContests
  const hasScales = discover.scaleExpanded && !isContests
  return (
    <View style={ground} className="flex-1 bg-paper">
      <SlidingBar header={header} className="bg-paper" style={ground}>
        <DiscoverSearchBar discover={discover} />
        <MarketRow />
        <ModeTabs discover={discover} />
        <View className={hasFilters || hasScales ? 'gap-2.5 py-2.5' : ''}>
          {hasFilters && <FilterChips discover={discover} />}
          {hasFilters && <DiscoverInfoLine discover={discover} />}
          {hasScales && <ScaleChips discover={discover} />}
        </View>
      </SlidingBar>
      <CategoryFilter discover={discover} />
      {isContests && (
        <ContestHub
          embedded
          scrollStyle={scrollStyle}
          contentStyle={[{ paddingTop: header.topH + 12 }, column]}
          progressViewOffset={header.topH}
        />
      )}
      {/* The keys mount a new list for other results, so that they start at the top. */}
      {mode === 'users' && (
        <MemberResults key={searchTerm} header={header} searchTerm={searchTerm} {...results} />
      )}
      {mode === 'catalog' && (
        <CatalogResults
          key={[searchTerm, cat, scale].join()}
          header={header}
          onSubmitCatalog={discover.goSubmitCatalog}
          {...results}
        />
      )}
      {(mode === 'posts' || mode === 'both') && (
        <PostResults header={header} discover={discover} results={results} />
      )}
    </View>
  )
}

function CategoryFilter({ discover }: { discover: DiscoverControls }) {
  const { t } = useTranslation(['discover', 'categories'])
  const { categories } = useCategories()
  const matching = useLiveText(filterCategoriesByDisplayGroup)
  const { open, catQuery, setCatQuery, catRegion, setCatRegion, cat } = discover
  return (
    <CategoryFilterModal
      open={open}
      onClose={discover.closePicker}
      catQuery={catQuery}
      setCatQuery={setCatQuery}
      catRegion={catRegion}
      setCatRegion={setCatRegion}
      regionTabs={[
        { value: null, label: t('regionAll') },
        ...CATEGORY_DISPLAY_GROUPS.map((value) => ({
          value,
          label: t(`categories:group.${value}`),
        })),
      ]}
      catList={matching(catQuery, catRegion, categories)}
      cat={cat}
      setCat={discover.changeCat}
      onSubmitCatalog={discover.goSubmitCatalog}
    />
  )
}
