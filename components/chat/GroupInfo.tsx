import { useLocalSearchParams, useNavigation, useRouter } from 'expo-router'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { View } from 'react-native'

import { GroupIdentity } from '@/components/chat/GroupIdentity'
import { GroupMembers } from '@/components/chat/GroupMembers'
import { InviteCode } from '@/components/chat/InviteCode'
import { JoinRequests } from '@/components/chat/JoinRequests'
import { Button } from '@/components/core/Button'
import { Card } from '@/components/core/Card'
import { ListRow } from '@/components/core/ListRow'
import { Page } from '@/components/core/Page'
import { pageStateOf } from '@/components/core/PageNotice'
import {
  refreshGroup,
  useDisbandGroup,
  useGroup,
  useLeaveGroup,
  type Group,
} from '@/lib/chat/groups'
import { confirmAction } from '@/lib/core/alerts'
import { useGuardedPush } from '@/lib/core/screens/guardedPush'

/** The info page of a group. Its owner can manage the group here. */
export function GroupInfo() {
  const { id } = useLocalSearchParams<{ id: string }>()
  const { t } = useTranslation('groups')
  const push = useGuardedPush()
  const { query, uid, isOwner } = useGroup(id)
  const group = query.data
  if (!group) {
    const texts = { title: t('loadFailedTitle'), hint: t('info.loadFailedHint') }
    return <Page title={t('info.title')} state={pageStateOf(query, texts)} />
  }
  const takesRequests = group.visibility === 'public' && group.join_policy === 'approval'
  return (
    <Page title={t('info.title')} onRefresh={() => refreshGroup(id)}>
      <GroupIdentity group={group} isOwner={isOwner} />
      {isOwner && takesRequests && <JoinRequests groupId={id} />}
      {isOwner && <InviteCode group={group} />}
      {isOwner && (
        <Card className="">
          <ListRow
            icon="person-add-outline"
            title={t('info.addMember')}
            onPress={() => push({ pathname: '/groups/add/[id]', params: { id } })}
          />
        </Card>
      )}
      <GroupMembers group={group} uid={uid} isOwner={isOwner} />
      <LeaveButtons group={group} isOwner={isOwner} />
    </Page>
  )
}

function LeaveButtons({ group: { id }, isOwner }: { group: Group; isOwner: boolean }) {
  const { t } = useTranslation('groups')
  const navigation = useNavigation()
  const router = useRouter()
  const [hasLeft, setHasLeft] = useState(false)
  const onLeft = () => {
    setHasLeft(true)
    // Also closes the chat room below this screen: the member has no access to it any more.
    if (navigation.isFocused()) router.dismissTo('/messages')
  }
  const leaving = useLeaveGroup(id, onLeft)
  const disbanding = useDisbandGroup(id, onLeft)
  const isBusy = leaving.isPending || disbanding.isPending || hasLeft
  return (
    <View className="gap-2">
      <Button
        variant="dangerGhost"
        label={t(leaving.isPending ? 'info.leaving' : 'info.leave')}
        disabled={isBusy}
        onPress={() =>
          confirmAction({
            title: t('info.confirm.leaveTitle'),
            message: t(isOwner ? 'info.confirm.leaveOwnerBody' : 'info.confirm.leaveBody'),
            confirmText: t('info.confirm.leaveConfirm'),
            destructive: true,
            onConfirm: () => leaving.mutate(),
          })
        }
      />
      {isOwner && (
        <Button
          variant="dangerGhost"
          label={t(disbanding.isPending ? 'info.disbanding' : 'info.disband')}
          disabled={isBusy}
          onPress={() =>
            confirmAction({
              title: t('info.confirm.disbandTitle'),
              message: t('info.confirm.disbandBody'),
              confirmText: t('info.confirm.disbandConfirm'),
              destructive: true,
              onConfirm: () => disbanding.mutate(),
            })
          }
        />
      )}
    </View>
  )
}
