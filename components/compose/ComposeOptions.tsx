import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { View } from 'react-native'

import { Card } from '@/components/core/Card'
import { Chip } from '@/components/core/Chip'
import { Field } from '@/components/core/Field'
import { PriceField } from '@/components/core/PriceField'
import { SwitchRow } from '@/components/core/SwitchRow'
import { NewShelfModal } from '@/components/post/NewShelfModal'
import type { ComposeForm } from '@/lib/compose/composeForm'

interface ComposeOptionsProps {
  uid: string | undefined
  composeForm: ComposeForm
  disabled: boolean
}

/** The shelves that the post goes on. */
export function ShelfChoice({ uid, composeForm: { shelves }, disabled }: ComposeOptionsProps) {
  const { t } = useTranslation('compose')
  const [isNaming, setIsNaming] = useState(false)
  return (
    <Field label={t('shelf.label')}>
      <View className="flex-row flex-wrap gap-2">
        {shelves.shelves.map(({ id, name }) => (
          <Chip
            key={id}
            look="soft"
            label={name}
            icon={shelves.shelfSel.has(id) ? 'checkmark' : undefined}
            selected={shelves.shelfSel.has(id)}
            disabled={disabled}
            onPress={() => shelves.toggleShelf(id)}
          />
        ))}
        <Chip label={t('shelf.add')} disabled={disabled} onPress={() => setIsNaming(true)} />
      </View>
      <NewShelfModal
        visible={isNaming}
        ownerId={uid}
        placeholder={t('shelfModal.placeholder')}
        confirm={t('shelfModal.create')}
        onCreated={({ id }) => shelves.toggleShelf(id)}
        onClose={() => setIsNaming(false)}
      />
    </Field>
  )
}

/** Who sees the post and how, and whether the figure is for sale. */
export function PostSwitches({ composeForm, disabled }: Omit<ComposeOptionsProps, 'uid'>) {
  const { t } = useTranslation('compose')
  const { form, change } = composeForm
  return (
    <Card className="px-4 py-2">
      <SwitchRow
        label={t('nsfw.title')}
        hint={t('nsfw.hint')}
        value={form.nsfw}
        onChange={(nsfw) => change({ nsfw })}
        disabled={disabled}
      />
      <SwitchRow
        label={t('profileOnly.title')}
        hint={t('profileOnly.hint')}
        value={form.profileOnly}
        onChange={(profileOnly) => change({ profileOnly })}
        disabled={disabled}
      />
      <SwitchRow
        label={t('sale.title')}
        hint={t('sale.hint')}
        value={form.saleOn}
        onChange={(saleOn) => change({ saleOn })}
        disabled={disabled}
      />
      {form.saleOn && (
        <View className="gap-3 pb-3 pt-1">
          <PriceField
            placeholder={t('sale.pricePlaceholder')}
            value={form.salePrice}
            onChangeText={(text) => change({ salePrice: text.replace(/\D/g, '') })}
            editable={!disabled}
          />
          <View className="flex-row">
            <Chip
              label={t('sale.negotiable')}
              selected={form.saleNeg}
              disabled={disabled}
              onPress={() => change({ saleNeg: !form.saleNeg })}
            />
          </View>
        </View>
      )}
    </Card>
  )
}
