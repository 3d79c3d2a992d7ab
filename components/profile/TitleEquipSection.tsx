import { useTranslation } from 'react-i18next'
import { View } from 'react-native'

import { Chip } from '@/components/core/Chip'
import { Field } from '@/components/core/Field'
import { ListFailed } from '@/components/core/lists/ListFailed'
import { Spinner } from '@/components/core/Spinner'
import { listView } from '@/lib/core/lists/pagedList'
import { useNameOf, useTitleChoice, useTitleColor } from '@/lib/profile/titles'

/** The titles that a member wears on the profile; each tap is stored at once. */
export function TitleEquipSection({ uid }: { uid: string }) {
  const { t } = useTranslation(['badges', 'common'])
  const nameOf = useNameOf()
  const colorOf = useTitleColor()
  const { query, toggle, clear, isSaving } = useTitleChoice(uid)
  const { data: choice } = query
  return (
    <Field label={t('equip.heading')} hint={t('equip.hint')}>
      {choice ? (
        <View className="flex-row flex-wrap gap-2">
          <Chip
            label={t('equip.auto')}
            selected={!choice.worn.length}
            disabled={isSaving}
            onPress={clear}
          />
          {choice.offered.map((title) => {
            const isWorn = choice.worn.includes(title.code)
            return (
              <Chip
                key={title.code}
                label={nameOf(title)}
                color={colorOf(title)}
                icon={isWorn ? 'checkmark' : undefined}
                selected={isWorn}
                disabled={isSaving}
                onPress={() => toggle(title.code)}
              />
            )
          })}
        </View>
      ) : listView(query) === 'failed' ? (
        <ListFailed title={t('common:error.networkRetry')} query={query} />
      ) : (
        <Spinner />
      )}
    </Field>
  )
}
