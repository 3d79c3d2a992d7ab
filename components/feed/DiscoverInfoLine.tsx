import type { PropsWithChildren, ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { Text, View } from 'react-native'

import { Button } from '@/components/core/Button'
import { Icon, type IconName } from '@/components/core/Icon'
import { IconButton } from '@/components/core/IconButton'
import { Spinner } from '@/components/core/Spinner'
import { labelOf } from '@/lib/core/categories/categoryStore'
import { tapOnce } from '@/lib/core/screens/tapOnce'
import { useLiveText } from '@/lib/core/texts/liveText'
import { scaleLabel } from '@/lib/core/texts/options'
import type { DiscoverControls } from '@/lib/feed/discoverControls'
import { categoryFilteredTitleKey } from '@/lib/feed/discoverEntry'
import { useExploreHint } from '@/lib/feed/guideHints'

/** Tells which filter limits the results, with a button to clear it or to go back. */
export function DiscoverInfoLine({ discover }: { discover: DiscoverControls }) {
  const { t } = useTranslation('discover')
  const categoryName = useLiveText(labelOf)
  const scaleName = useLiveText(scaleLabel)
  const exploreHint = useExploreHint(discover)
  const { mode, cat, scale, entry, entryActive, backToPost } = discover
  const filteredTitle = categoryFilteredTitleKey(mode)
  const back = backToPost && (
    <Button variant="ghost" size="sm" label={t('guide.backToPost')} onPress={backToPost} />
  )

  if (discover.pendingCategory && discover.pendingStatus !== 'error') {
    return (
      <Line>
        <Spinner />
        <Text className="text-sm text-muted">{t('guide.categoryLoading')}</Text>
        <Button
          variant="ghost"
          size="sm"
          label={t('guide.viewAllPosts')}
          onPress={discover.showAllPosts}
        />
      </Line>
    )
  }
  if (cat && filteredTitle) {
    return (
      <Filtered
        title={t(filteredTitle, { category: categoryName(cat) })}
        back={cat === entry.category && back}
      >
        <Button
          variant="ghost"
          size="sm"
          label={t('guide.clearCategory')}
          onPress={() => discover.changeCat(null)}
        />
      </Filtered>
    )
  }
  if (scale && entryActive && scale === entry.scale) {
    return (
      <Filtered title={t('guide.scaleFilteredTitle', { scale: scaleName(scale) })} back={back} />
    )
  }
  if (entry.tag && entryActive && back) return <Line>{back}</Line>
  if (discover.unknownCategoryNotice) {
    return (
      <Notice
        icon="information-circle-outline"
        text={t('guide.unknownCategory')}
        onDismiss={discover.dismissNotice}
      />
    )
  }
  if (!exploreHint.isDue) return null
  return (
    <Notice
      icon="arrow-up"
      text={t('guide.exploreHint')}
      onDismiss={exploreHint.dismiss}
      onShown={exploreHint.onShown}
    />
  )
}

const Line = ({ children }: { children: ReactNode }) => (
  <View className="min-h-9 flex-row flex-wrap items-center gap-2 px-4">{children}</View>
)

interface FilteredProps extends PropsWithChildren {
  title: string
  /** Below the title. */
  back: ReactNode
}

const Filtered = ({ title, back, children }: FilteredProps) => (
  <View className="items-start">
    <View className="flex-row items-center self-stretch pl-4">
      <Text accessibilityRole="header" className="min-w-0 flex-1 text-base font-bold text-ink">
        {title}
      </Text>
      {children}
    </View>
    {back}
  </View>
)

interface NoticeProps {
  icon: IconName
  text: string
  onDismiss: () => void
  onShown?: () => void
}

function Notice({ icon, text, onDismiss, onShown }: NoticeProps) {
  const { t } = useTranslation('discover')
  return (
    <View
      onLayout={onShown}
      className="mx-4 flex-row items-center gap-2 rounded-2xl bg-accent/10 pl-3.5"
    >
      <Icon name={icon} size={16} className="text-accent" />
      <Text className="min-w-0 flex-1 py-2 text-xs font-semibold text-accent">{text}</Text>
      <IconButton
        icon="close"
        iconSize={16}
        iconClassName="text-accent"
        label={t('guide.dismissNotice')}
        onPress={() => tapOnce(onDismiss)}
      />
    </View>
  )
}
