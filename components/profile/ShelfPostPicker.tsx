import { useTranslation } from 'react-i18next'
import { Pressable } from 'react-native'

import { EmptyState } from '@/components/core/EmptyState'
import { PagedList } from '@/components/core/lists/PagedList'
import { Sheet } from '@/components/core/Sheet'
import { PostThumb } from '@/components/post/PostThumb'
import { DoneButton } from '@/components/profile/DoneButton'
import { GRID_COLUMNS } from '@/components/profile/ProfilePost'
import { useContentWidth } from '@/lib/core/screens/wideWindow'
import type { FilledShelf, ShelfPost } from '@/lib/post/shelves'
import { useProfilePosts } from '@/lib/profile/profilePosts'

interface ShelfPostPickerProps {
  visible: boolean
  shelf: FilledShelf
  onToggle: (post: ShelfPost, isOn: boolean) => void
  onClose: () => void
}

/** Adds the member's posts to a shelf or removes them, with a tap on each. */
export function ShelfPostPicker({ visible, shelf, onToggle, onClose }: ShelfPostPickerProps) {
  const { t } = useTranslation('profile')
  return (
    <Sheet
      tall
      visible={visible}
      onClose={onClose}
      title={t('view.picker.title')}
      action={<DoneButton onPress={onClose} />}
    >
      <PickerGrid shelf={shelf} onToggle={onToggle} />
    </Sheet>
  )
}

const GAP = 2

function PickerGrid({ shelf, onToggle }: Pick<ShelfPostPickerProps, 'shelf' | 'onToggle'>) {
  const { t } = useTranslation(['profile', 'common'])
  const { query, queryKey } = useProfilePosts(shelf.owner_id)
  const side = Math.floor(useContentWidth() / GRID_COLUMNS) - 2 * GAP
  const chosen = new Set(shelf.posts.map(({ id }) => id))
  return (
    <PagedList
      flush
      columns={GRID_COLUMNS}
      query={query}
      queryKey={queryKey}
      empty={<EmptyState title={t('view.emptyPosts.title')} hint={t('view.picker.emptyHint')} />}
      failed={{ title: t('common:error.networkRetry') }}
      renderItem={({ item }) => {
        const isOn = chosen.has(item.id)
        const { id, caption, thumb, isNsfw } = item
        return (
          <Pressable
            accessibilityRole="checkbox"
            accessibilityLabel={caption?.trim() || t('reorder.noCaption')}
            accessibilityState={{ checked: isOn }}
            onPress={() => onToggle({ id, caption, thumb, isNsfw }, !isOn)}
            style={{ padding: GAP }}
            className="items-center active:opacity-80"
          >
            <PostThumb post={item} width={side} selected={isOn} />
          </Pressable>
        )
      }}
    />
  )
}
