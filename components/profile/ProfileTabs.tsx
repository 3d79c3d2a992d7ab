import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { View } from 'react-native'

import { Button } from '@/components/core/Button'
import { IconButton } from '@/components/core/IconButton'
import { SegmentedControl } from '@/components/core/SegmentedControl'
import { NewShelfModal } from '@/components/post/NewShelfModal'
import { SHELVES_MAX } from '@/lib/post/shelves'
import { setPostLayout, type PostLayout } from '@/lib/profile/memberProfile'

export type ProfileTab = 'posts' | 'shelves'

interface ProfileTabsProps {
  tab: ProfileTab
  onChange: (tab: ProfileTab) => void
}

export function ProfileTabs({ tab, onChange }: ProfileTabsProps) {
  const { t } = useTranslation('profile')
  return (
    <SegmentedControl
      options={[
        { value: 'posts', label: t('view.tab.posts'), icon: 'grid' },
        { value: 'shelves', label: t('view.tab.shelves'), icon: 'albums' },
      ]}
      value={tab}
      onChange={onChange}
      className="mx-4 mt-2"
    />
  )
}

const LAYOUTS = [
  ['grid', 'grid-outline'],
  ['list', 'list-outline'],
  ['large', 'square-outline'],
] as const

interface PostsToolsProps {
  userId: string
  layout: PostLayout
  canReorder: boolean
  onReorder: () => void
}

/** Buttons to reorder the member's posts and to choose their layout. */
export function PostsTools({ userId, layout, canReorder, onReorder }: PostsToolsProps) {
  const { t } = useTranslation('profile')
  return (
    <View className="flex-row items-center justify-between pl-4 pr-3">
      <Button
        size="sm"
        variant="secondary"
        icon="swap-vertical"
        label={t('view.reorder')}
        disabled={!canReorder}
        onPress={onReorder}
        className="shrink"
      />
      <View accessibilityRole="radiogroup" className="flex-row">
        {LAYOUTS.map(([value, icon], index) => (
          <IconButton
            key={value}
            icon={icon}
            iconSize={20}
            label={`${t('view.tab.posts')}, ${index + 1}/${LAYOUTS.length}`}
            selected={value === layout}
            iconClassName={value === layout ? 'text-accent' : 'text-tabInactive'}
            onPress={() => void setPostLayout(userId, value)}
          />
        ))}
      </View>
    </View>
  )
}

interface NewShelfButtonProps {
  ownerId: string
  /** How many shelves there are. */
  count: number
}

export function NewShelfButton({ ownerId, count }: NewShelfButtonProps) {
  const { t } = useTranslation('profile')
  const [isNaming, setNaming] = useState(false)
  const isFull = count >= SHELVES_MAX
  return (
    <View className="px-4">
      <Button
        variant="secondary"
        icon="add"
        label={isFull ? t('view.shelf.limitReached', { max: SHELVES_MAX }) : t('view.shelf.add')}
        disabled={isFull}
        onPress={() => setNaming(true)}
      />
      <NewShelfModal
        visible={isNaming}
        ownerId={ownerId}
        placeholder={t('view.shelf.namePlaceholder')}
        confirm={t('edit.save')}
        onClose={() => setNaming(false)}
      />
    </View>
  )
}
