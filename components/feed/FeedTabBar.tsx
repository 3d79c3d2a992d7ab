import { useTranslation } from 'react-i18next'
import { Pressable, View } from 'react-native'

import { Icon } from '@/components/core/Icon'
import { UnderlineTab } from '@/components/core/UnderlineTab'
import { showAlertActions } from '@/lib/core/alerts'
import type { FeedTabName, LatestSort } from '@/lib/feed/homeFeed'

interface FeedTabBarProps {
  selected: FeedTabName
  latestSort: LatestSort
  onExplore: () => void
  onFollowing: () => void
  /** Without `by`, the last chosen order is used. */
  onLatest: (by?: LatestSort) => void
}

export function FeedTabBar({
  selected,
  latestSort,
  onExplore,
  onFollowing,
  onLatest,
}: FeedTabBarProps) {
  const { t } = useTranslation(['feed', 'common'])

  const chooseSort = () =>
    showAlertActions(t('latestSort.label'), undefined, [
      { text: t('sort.newest'), onPress: () => onLatest('newest') },
      { text: t('sort.activity'), onPress: () => onLatest('activity') },
      { text: t('common:action.cancel'), style: 'cancel' },
    ])

  const open = { explore: onExplore, following: onFollowing, latest: () => onLatest() }
  const sorts = (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={t('latestSort.label')}
      accessibilityHint={t(`sort.${latestSort}`)}
      onPress={chooseSort}
      className="min-h-12 w-11 items-center justify-center active:opacity-60"
    >
      <Icon
        name="chevron-down"
        size={16}
        className={selected === 'latest' ? 'text-accent' : 'text-muted'}
      />
    </Pressable>
  )
  return (
    <View accessibilityRole="tablist" className="flex-row">
      {(['explore', 'following', 'latest'] as const).map((name) => (
        <UnderlineTab
          key={name}
          label={t(`tab.${name}`)}
          selected={name === selected}
          onPress={open[name]}
          end={name === 'latest' && sorts}
          className={`flex-1 ${name === selected ? 'bg-accent/[0.04]' : ''}`}
        />
      ))}
    </View>
  )
}
