import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { Text, View } from 'react-native'

import { Card } from '@/components/core/Card'
import { ChoiceChips } from '@/components/core/ChoiceChips'
import { Icon } from '@/components/core/Icon'
import { ListRow } from '@/components/core/ListRow'
import { InviteSheet } from '@/components/group-orders/InviteSheet'
import { i18n } from '@/lib/core/texts/i18n'
import { useOwnGroups } from '@/lib/group-orders/opening'
import { VISIBILITIES, type OrderForm } from '@/lib/group-orders/orderForm'

interface VisibilityFieldProps {
  form: OrderForm
  onChange: (changes: Partial<OrderForm>) => void
}

const visibilityLabel = (value: OrderForm['vis']) => i18n.t(`groupbuy:new.vis.${value}`)

/** Who may see and join the order. */
export function VisibilityField({ form, onChange }: VisibilityFieldProps) {
  const { t } = useTranslation('groupbuy')
  const [isInviting, setInviting] = useState(false)
  const { vis, invitees } = form
  return (
    <View className="gap-3">
      <ChoiceChips
        label={t('new.visLabel')}
        hint={t(`new.visNote.${vis}`)}
        options={VISIBILITIES}
        labelOf={visibilityLabel}
        value={vis}
        onChange={(value) => onChange({ vis: value })}
      />
      {vis === 'group' && (
        <GroupChoice value={form.groupId} onChange={(groupId) => onChange({ groupId })} />
      )}
      {vis === 'private' && (
        <Card className="">
          <ListRow
            title={
              invitees.length ? t('new.invitePicked', { n: invitees.length }) : t('new.invitePick')
            }
            right={<Text className="text-sm font-semibold text-accent">{t('shared.select')}</Text>}
            onPress={() => setInviting(true)}
          />
        </Card>
      )}
      <InviteSheet
        visible={isInviting}
        title={t('new.inviteTitle')}
        chosen={new Set(invitees)}
        onChange={(chosen) => onChange({ invitees: [...chosen] })}
        onClose={() => setInviting(false)}
        action={{
          label: t('new.inviteDone', { n: invitees.length }),
          onPress: () => setInviting(false),
        }}
      />
    </View>
  )
}

interface GroupChoiceProps {
  value: string | null
  onChange: (id: string | null) => void
}

function GroupChoice({ value, onChange }: GroupChoiceProps) {
  const { t } = useTranslation('groupbuy')
  const { data: groups } = useOwnGroups()
  if (!groups?.length) return <Text className="text-sm text-muted">{t('new.noGroups')}</Text>
  return (
    <Card className="">
      {groups.map(({ id, name }, index) => (
        <ListRow
          key={id}
          oneLine
          title={name || t('new.groupFallback')}
          checked={id === value}
          divider={index < groups.length - 1}
          right={
            id === value ? <Icon name="checkmark" size={22} className="text-accent" /> : <View />
          }
          onPress={() => onChange(id === value ? null : id)}
        />
      ))}
    </Card>
  )
}
