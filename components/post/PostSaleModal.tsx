import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { View } from 'react-native'

import { Button } from '@/components/core/Button'
import { PriceField } from '@/components/core/PriceField'
import { Sheet } from '@/components/core/Sheet'
import { SwitchRow } from '@/components/core/SwitchRow'
import { useShownValue } from '@/lib/core/screens/shownValue'
import { useGuestMode } from '@/lib/core/session/session'
import { digitsOf, useSavePostSale, type SaleForm, type SalePost } from '@/lib/post/postSale'

interface PostSaleModalProps {
  /** A post of the signed-in member. The dialog is open while this is set. */
  post: SalePost | null
  onClose: () => void
}

/** Marks a post for sale; for members only. */
export function PostSaleModal({ post, onClose }: PostSaleModalProps) {
  const { t } = useTranslation('listing')
  const { isMemberReady } = useGuestMode()
  const shown = useShownValue(post)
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
          hint={t('postSale.note')}
          value={form.forSale}
          onChange={(forSale) => change({ forSale })}
        />
        {form.forSale && (
          <View className="border-t border-line pt-4">
            <PriceField
              placeholder={t('postSale.pricePlaceholder')}
              value={form.price}
              onChangeText={(text) => change({ price: digitsOf(text) })}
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
          // `onSuccess` only runs while this form is mounted, so it can't close a later one.
          onPress={() => save(form, { onSuccess: onClose })}
          className="flex-1"
        />
      </View>
    </View>
  )
}
