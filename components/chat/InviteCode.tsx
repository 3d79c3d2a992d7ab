import { useTranslation } from 'react-i18next'
import { Text, View } from 'react-native'

import { Button } from '@/components/core/Button'
import { Card } from '@/components/core/Card'
import { useInviteCode, useNewInviteCode, useRevokeInviteCode, type Group } from '@/lib/chat/groups'
import { confirmAction } from '@/lib/core/alerts'
import { stamp, useNow } from '@/lib/core/clock'
import { shareText } from '@/lib/core/screens/shareLinks'

/** The code with which people join a group by themselves. */
export function InviteCode({ group }: { group: Group }) {
  const { t } = useTranslation('groups')
  const now = useNow()
  const { data: invite } = useInviteCode(group.id)
  const renewal = useNewInviteCode(group.id)
  const revocation = useRevokeInviteCode(group.id)
  const isExpired = !!invite && Date.parse(invite.expires_at) < now
  const date = stamp(invite?.expires_at, 'M/D')

  // Not while `invite` is undefined: a code may exist already, which a new one would replace.
  const isFirst = invite === null
  const confirmNew = () =>
    confirmAction({
      title: t(isFirst ? 'info.confirm.genTitle' : 'info.confirm.regenTitle'),
      message: isFirst ? undefined : t('info.confirm.regenBody'),
      confirmText: t(isFirst ? 'info.confirm.genConfirm' : 'info.confirm.regenConfirm'),
      onConfirm: () => renewal.mutate(),
    })
  const confirmRevocation = () =>
    confirmAction({
      title: t('info.confirm.revokeTitle'),
      message: t('info.confirm.revokeBody'),
      confirmText: t('info.confirm.revokeConfirm'),
      destructive: true,
      onConfirm: () => revocation.mutate(),
    })
  const share = (code: string) => {
    const name = group.name || t('fallbackName')
    void shareText(t('info.shareText', { name, code, date })).catch(() => {})
  }

  const renew = (
    <Button
      size="sm"
      variant={invite && !isExpired ? 'ghost' : 'secondary'}
      label={t(
        renewal.isPending ? 'info.generating' : invite ? 'info.regenerate' : 'info.generateCode',
      )}
      disabled={renewal.isPending}
      onPress={confirmNew}
    />
  )
  return (
    <View className="gap-3">
      <Text accessibilityRole="header" className="text-lg font-bold text-ink">
        {t('info.inviteCodeTitle')}
      </Text>
      <Card className="items-center gap-2 p-4">
        {!invite || isExpired ? (
          <>
            {isExpired && <Text className="text-sm text-danger">{t('info.expired')}</Text>}
            {renew}
          </>
        ) : (
          <>
            <Text
              selectable
              className="text-3xl text-ink font-display"
              style={{ letterSpacing: 4 }}
            >
              {invite.code}
            </Text>
            <Text className="text-sm text-muted">
              {t('info.validUntil', { date, count: invite.use_count })}
            </Text>
            <View className="-mx-2 flex-row flex-wrap justify-center pt-1">
              <Button
                size="sm"
                variant="secondary"
                icon="share-outline"
                label={t('info.share')}
                onPress={() => share(invite.code)}
              />
              {renew}
              <Button
                size="sm"
                variant="dangerGhost"
                label={t('info.revoke')}
                disabled={revocation.isPending}
                onPress={confirmRevocation}
              />
            </View>
          </>
        )}
      </Card>
    </View>
  )
}
