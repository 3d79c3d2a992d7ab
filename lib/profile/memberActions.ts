import { useMutation } from '@tanstack/react-query'
import { useNavigation, useRouter } from 'expo-router'
import { useTranslation } from 'react-i18next'

import { isBlocked, openDm } from '@/lib/chat/directMessages'
import { confirmAction, showAlertActions, showFailure } from '@/lib/core/alerts'
import { requireMember, useGuestMode } from '@/lib/core/session/session'
import { useBlocking, useIsBlocked } from '@/lib/profile/blocks'

/** Opens the conversation with another member, unless the reader has left the screen by then. */
export function useOpenDm(userId: string) {
  const { t } = useTranslation('profile')
  const { memberUid } = useGuestMode()
  const navigation = useNavigation()
  const router = useRouter()
  const { mutate, isPending } = useMutation({
    mutationFn: async () => {
      requireMember(memberUid)
      return openDm(userId)
    },
    onError: (error) =>
      showFailure(t('social.dmFailed'), error, [[isBlocked, t('social.dmBlocked')]]),
  })
  return {
    isPending,
    open: () =>
      mutate(undefined, {
        onSuccess: (id) => {
          if (navigation.isFocused()) router.push({ pathname: '/messages/[id]', params: { id } })
        },
      }),
  }
}

/** The menu of another member: reporting and blocking. */
export function useMemberMenu(userId: string, onReport: () => void): () => void {
  const { t } = useTranslation(['profile', 'common'])
  const isBlockedNow = useIsBlocked(userId)
  const { mutate: setBlock } = useBlocking()
  const askToBlock = () =>
    confirmAction({
      title: t('view.menu.blockConfirmTitle'),
      message: t('view.menu.blockConfirmBody'),
      confirmText: t('view.menu.blockAction'),
      destructive: true,
      onConfirm: () => setBlock({ userId, blocked: true }),
    })
  return () =>
    showAlertActions(t('view.menu.title'), undefined, [
      { text: t('view.menu.report'), onPress: onReport },
      isBlockedNow
        ? { text: t('view.menu.unblock'), onPress: () => setBlock({ userId, blocked: false }) }
        : { text: t('view.menu.block'), style: 'destructive', onPress: askToBlock },
      { text: t('common:action.cancel'), style: 'cancel' },
    ])
}
