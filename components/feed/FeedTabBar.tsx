import type { ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { Pressable, Text, View } from 'react-native'

import { Icon } from '@/components/core/Icon'
import { showAlertActions } from '@/lib/core/alerts'
import type { FeedTabName, LatestSort } from '@/lib/feed/homeFeed'

interface FeedTabBarProps {
  selected: FeedTabName
  latestSort: LatestSort
  onExplore: () => void
  onFollowing: () => void
  /** Without a sort, in the one chosen last. */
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

  return (
    <View accessibilityRole="tablist" className="flex-row">
      <FeedTab label={t('tab.explore')} selected={selected === 'explore'} onPress={onExplore} />
      <FeedTab
        label={t('tab.following')}
        selected={selected === 'following'}
        onPress={onFollowing}
      />
      <FeedTab
        label={t('tab.latest')}
        selected={selected === 'latest'}
        onPress={() => onLatest()}
        end={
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
        }
      />
    </View>
  )
}

interface FeedTabProps {
  label: string
  selected: boolean
  onPress: () => void
  end?: ReactNode
}

function FeedTab({ label, selected, onPress, end }: FeedTabProps) {
  return (
    <View
      className={`flex-1 flex-row border-b-2 ${selected ? 'border-accent bg-accent/[0.04]' : 'border-transparent'}`}
    >
      <Pressable
        accessibilityRole="tab"
        accessibilityState={{ selected }}
        onPress={onPress}
        className={`min-h-12 flex-1 items-center justify-center px-1 active:opacity-60 ${end ? 'pl-6' : ''}`}
      >
        <Text
          numberOfLines={1}
          className={`text-sm ${selected ? 'font-bold text-accent' : 'font-medium text-muted'}`}
        >
          {label}
        </Text>
      </Pressable>
      {end}
    </View>
  )
}
