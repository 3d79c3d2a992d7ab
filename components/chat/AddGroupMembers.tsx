import { useLocalSearchParams, useNavigation, useRouter } from 'expo-router'
import { useTranslation } from 'react-i18next'

import { Button } from '@/components/core/Button'
import { Page } from '@/components/core/Page'
import { MemberPicker } from '@/components/profile/MemberPicker'
import { useAddMembers, useGroupMemberIds, useMemberChoice } from '@/lib/chat/inviting'
import { goBackOrHome } from '@/lib/core/screens/goBackOrHome'

/** Invites more people into a group. */
export function AddGroupMembers() {
  const { id } = useLocalSearchParams<{ id: string }>()
  const { t } = useTranslation('groups')
  const navigation = useNavigation()
  const router = useRouter()
  const { data: memberIds } = useGroupMemberIds(id)
  const { chosen, toggle } = useMemberChoice()
  const { mutate, isPending } = useAddMembers(id)
  const n = chosen.size
  return (
    <Page
      title={t('add.title')}
      noScroll
      bar={
        <Button
          size="lg"
          label={
            isPending ? t('add.sending') : n ? t('add.inviteWithCount', { n }) : t('add.invite')
          }
          loading={isPending}
          disabled={!n}
          onPress={() =>
            mutate([...chosen], {
              onSuccess: () => navigation.isFocused() && goBackOrHome(router),
            })
          }
        />
      }
    >
      <MemberPicker selected={chosen} onToggle={toggle} excludeIds={memberIds} />
    </Page>
  )
}
