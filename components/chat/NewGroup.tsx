import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { View } from 'react-native'

import { GroupOptions } from '@/components/chat/GroupOptions'
import { Button } from '@/components/core/Button'
import { Page } from '@/components/core/Page'
import { TextField } from '@/components/core/TextField'
import { MemberPicker } from '@/components/profile/MemberPicker'
import { GROUP_NAME_MAX, type GroupSettings } from '@/lib/chat/groups'
import { useCreateGroup, useMemberChoice } from '@/lib/chat/inviting'

const AT_FIRST: GroupSettings = { visibility: 'private', joinPolicy: 'approval', description: '' }

/** Founds a group and invites its first members. */
export function NewGroup() {
  const { t } = useTranslation('groups')
  const [name, setName] = useState('')
  const [settings, setSettings] = useState(AT_FIRST)
  const { chosen, toggle } = useMemberChoice()
  const { mutate, isPending } = useCreateGroup()
  const n = chosen.size
  return (
    <Page
      title={t('new.title')}
      still
      bar={
        <Button
          size="lg"
          label={
            isPending ? t('new.creating') : n ? t('new.createWithCount', { n }) : t('new.create')
          }
          loading={isPending}
          disabled={!name.trim() || !n}
          onPress={() => mutate({ ...settings, name, memberIds: [...chosen] })}
        />
      }
    >
      <MemberPicker
        selected={chosen}
        onToggle={toggle}
        header={
          <View className="gap-5 px-4 pt-4">
            <TextField
              accessibilityLabel={t('namePlaceholder')}
              placeholder={t('namePlaceholder')}
              hint={t(n ? 'new.selectedWithMax' : 'new.selectedHint', { n })}
              maxLength={GROUP_NAME_MAX}
              returnKeyType="done"
              value={name}
              onChangeText={setName}
            />
            <GroupOptions value={settings} onChange={setSettings} />
          </View>
        }
      />
    </Page>
  )
}
