import { useTranslation } from 'react-i18next'
import { Text, View } from 'react-native'

import { Button } from '@/components/core/Button'
import { EmptyState } from '@/components/core/EmptyState'
import { ListFailed } from '@/components/core/lists/ListFailed'
import { SheetRows } from '@/components/core/lists/SheetRows'
import { PersonRow } from '@/components/core/PersonRow'
import { Sheet } from '@/components/core/Sheet'
import { Spinner } from '@/components/core/Spinner'
import { listView } from '@/lib/core/lists/pagedList'
import { useGuardedPush } from '@/lib/core/screens/guardedPush'
import { useShownValue } from '@/lib/core/screens/shownValue'
import { useGuestMode } from '@/lib/core/session/session'
import { LIKERS_MAX, useLikers } from '@/lib/post/likers'

interface LikersModalProps {
  /** The dialog is open while this is set. */
  postId: string | null
  onClose: () => void
}

/** Who likes a post; for members only. */
export function LikersModal({ postId, onClose }: LikersModalProps) {
  const { t } = useTranslation('post')
  const { isMemberReady } = useGuestMode()
  const push = useGuardedPush()
  const shownId = useShownValue(postId)
  if (!isMemberReady) return null

  const openProfile = (id: string) => {
    onClose()
    push({ pathname: '/user/[id]', params: { id } })
  }
  return (
    <Sheet
      scrollsItself
      visible={!!postId}
      onClose={onClose}
      title={t('likers.title')}
      action={
        <Button label={t('likers.close')} variant="ghost" onPress={onClose} className="-mr-5" />
      }
    >
      {shownId && <Likers postId={shownId} onOpen={openProfile} />}
    </Sheet>
  )
}

function Likers({ postId, onOpen }: { postId: string; onOpen: (userId: string) => void }) {
  const { t } = useTranslation('post')
  const query = useLikers(postId)
  const likers = query.data ?? []
  const view = listView(query)
  if (view === 'loading') {
    return (
      <View className="py-16">
        <Spinner />
      </View>
    )
  }
  if (view === 'failed') return <ListFailed title={t('likers.loadFailed')} query={query} />
  if (!likers.length) return <EmptyState title={t('likers.empty')} hint={t('likers.emptyHint')} />
  return (
    <SheetRows>
      {likers.map((liker) => (
        <PersonRow
          key={liker.user_id}
          id={liker.user_id}
          profile={liker.profiles}
          onPress={() => onOpen(liker.user_id)}
        />
      ))}
      {likers.length >= LIKERS_MAX && (
        <Text className="py-4 text-center text-xs text-muted">
          {t('likers.cap', { cap: LIKERS_MAX })}
        </Text>
      )}
    </SheetRows>
  )
}
