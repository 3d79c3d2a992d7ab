import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { Switch, Text, View } from 'react-native'

import { Button } from '@/components/core/Button'
import { Sheet } from '@/components/core/Sheet'
import { TextField } from '@/components/core/TextField'
import { useLastValue } from '@/lib/core/lastValue'
import { useGuestMode } from '@/lib/core/session'
import { useThemeColors } from '@/lib/core/theme'
import type { PostRecord } from '@/lib/post/postRecords'
import { digitsOf, useSavePostSale, type SaleForm } from '@/lib/post/postSale'

type SalePost = Pick<PostRecord, 'id' | 'for_sale' | 'sale_price' | 'sale_negotiable'>

interface PostSaleModalProps {
  /** One of the member's own; the dialog is open while there is one. */
  post: SalePost | null
  onClose: () => void
}

/** Marks a post for sale; for members only. */
export function PostSaleModal({ post, onClose }: PostSaleModalProps) {
  const { t } = useTranslation('listing')
  const { isMemberReady } = useGuestMode()
  const shown = useLastValue(post)
  if (!isMemberReady) return null
  return (
    <Sheet visible={!!post} onClose={onClose} title={t('postSale.modalTitle')} action={null}>
      {shown && <SaleFields key={shown.id} post={shown} onClose={onClose} />}
    </Sheet>
  )
}

function SaleFields({ post, onClose }: { post: SalePost; onClose: () => void }) {
  const { t } = useTranslation(['listing', 'common'])
  const [form, setForm] = useState<SaleForm>({
    forSale: !!post.for_sale,
    price: post.sale_price?.toString() ?? '',
    negotiable: !!post.sale_negotiable,
  })
  const { mutate: save, isPending: isSaving } = useSavePostSale(post.id)
  const change = (changes: Partial<SaleForm>) => setForm((current) => ({ ...current, ...changes }))

  return (
    <View className="gap-4 px-5">
      <View className="rounded-2xl border border-line px-4">
        <SwitchRow
          label={t('postSale.toggle')}
          value={form.forSale}
          onChange={(forSale) => change({ forSale })}
        />
        <Text className="pb-4 text-sm text-muted">{t('postSale.note')}</Text>
        {form.forSale && (
          <View className="border-t border-line pt-4">
            <TextField
              placeholder={t('postSale.pricePlaceholder')}
              value={form.price}
              onChangeText={(text) => change({ price: digitsOf(text) })}
              keyboardType="number-pad"
              right={<Text className="self-center text-sm text-muted">NT$</Text>}
            />
            <SwitchRow
              label={t('postSale.negotiable')}
              value={form.negotiable}
              onChange={(negotiable) => change({ negotiable })}
            />
          </View>
        )}
      </View>
      <View className="mt-1 flex-row gap-3">
        <Button
          variant="secondary"
          label={t('common:action.cancel')}
          onPress={onClose}
          className="flex-1"
        />
        <Button
          label={isSaving ? t('common:action.saving') : t('postSale.save')}
          loading={isSaving}
          // Called only while this form is still open, so it never closes a later one.
          onPress={() => save(form, { onSuccess: onClose })}
          className="flex-1"
        />
      </View>
    </View>
  )
}

interface SwitchRowProps {
  label: string
  value: boolean
  onChange: (value: boolean) => void
}

function SwitchRow({ label, value, onChange }: SwitchRowProps) {
  const { accent, tabInactive } = useThemeColors()
  return (
    <View className="min-h-14 flex-row items-center gap-3">
      <Text className="min-w-0 flex-1 text-base font-medium text-ink">{label}</Text>
      <Switch
        accessibilityLabel={label}
        value={value}
        onValueChange={onChange}
        trackColor={{ true: accent, false: tabInactive }}
        thumbColor="#ffffff"
      />
    </View>
  )
}
