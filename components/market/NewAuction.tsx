import { useState } from 'react'
import { Trans, useTranslation } from 'react-i18next'
import { Pressable, Text, View } from 'react-native'

import { Card } from '@/components/core/Card'
import { CatalogLink } from '@/components/core/CatalogLink'
import { ChoiceChips, MultiChoiceChips } from '@/components/core/ChoiceChips'
import { Field } from '@/components/core/Field'
import { FormFields } from '@/components/core/FormFields'
import { Page } from '@/components/core/Page'
import { PhotoRow } from '@/components/core/PhotoRow'
import { PriceField } from '@/components/core/PriceField'
import { SubmitButton } from '@/components/core/SubmitButton'
import { SwitchRow } from '@/components/core/SwitchRow'
import { TextField } from '@/components/core/TextField'
import { CloseTimePicker } from '@/components/market/CloseTimePicker'
import { serverNow, stamp, useNow } from '@/lib/core/clock'
import { usePhotoPicks } from '@/lib/core/images/photoPicks'
import { useLiveText } from '@/lib/core/texts/liveText'
import {
  antiSnipeLabel,
  PAYMENT_METHODS,
  paymentMethodLabel,
  scaleLabel,
  SCALES,
} from '@/lib/core/texts/options'
import {
  ANTI_SNIPE_OPTIONS,
  AUCTION_MAX_IMAGES,
  emptyAuction,
  missingInAuction,
  TEXT_MAX,
  useNewAuction,
  type AuctionForm,
} from '@/lib/market/newAuction'

/** The form that opens an auction. */
export function NewAuction() {
  const { t } = useTranslation('auction', { keyPrefix: 'create' })
  const now = useNow()
  const missing = useLiveText(missingInAuction)
  const [form, setForm] = useState(() => emptyAuction(serverNow()))
  const { submit, isSending, isUnanswered, progress } = useNewAuction([form, setForm])
  const [isPickingEnd, setIsPickingEnd] = useState(false)
  const change = (changes: Partial<AuctionForm>) =>
    setForm((current) => ({ ...current, ...changes }))
  const { pick, picking, blockIfPicking } = usePhotoPicks({
    max: AUCTION_MAX_IMAGES,
    current: () => form.photos,
    add: (photos) => setForm((current) => ({ ...current, photos: [...current.photos, ...photos] })),
  })
  return (
    <Page title={t('title')}>
      <FormFields locked={isSending || isUnanswered}>
        <TextField
          label={t('name')}
          placeholder={t('namePlaceholder')}
          value={form.title}
          onChangeText={(title) => change({ title })}
          maxLength={TEXT_MAX.title}
        />
        <CatalogLink
          label={t('catalog')}
          placeholder={t('catalogPick')}
          choose={t('choose')}
          clear={t('clear')}
          item={form.product}
          onChange={(product) => change({ product })}
        />
        <ChoiceChips<string>
          scrolls
          clearable
          label={t('scale')}
          options={SCALES}
          labelOf={scaleLabel}
          value={form.scale}
          onChange={(scale) => change({ scale })}
        />
        <View className="flex-row items-end gap-3">
          <PriceField
            className="flex-1"
            label={t('startPrice')}
            placeholder={t('startPricePlaceholder')}
            value={form.startPrice}
            onChangeText={(startPrice) => change({ startPrice })}
          />
          <PriceField
            className="flex-1"
            label={t('minIncrement')}
            placeholder={t('minIncrementPlaceholder')}
            value={form.minIncrement}
            onChangeText={(minIncrement) => change({ minIncrement })}
          />
        </View>
        <Field label={t('endsAt')}>
          <Pressable
            accessibilityRole="button"
            onPress={() => setIsPickingEnd(true)}
            className="min-h-12 flex-row items-center justify-between rounded-xl border border-line bg-muted/10 px-3.5 active:opacity-70"
          >
            <Text className="text-base text-ink">{stamp(form.endsAt.getTime(), 'M/D HH:mm')}</Text>
            <Text className="text-sm font-semibold text-accent">{t('choose')}</Text>
          </Pressable>
        </Field>
        <ChoiceChips<number>
          label={t('antiSnipe')}
          hint={form.extension ? t('antiSnipeHint', { n: form.extension }) : null}
          options={ANTI_SNIPE_OPTIONS}
          labelOf={antiSnipeLabel}
          value={form.extension}
          onChange={(extension) => change({ extension })}
        />
        <MultiChoiceChips<string>
          label={t('paymentMethods')}
          options={PAYMENT_METHODS}
          labelOf={paymentMethodLabel}
          values={form.methods}
          onChange={(methods) => change({ methods })}
        />
        <TextField
          placeholder={t('paymentNote')}
          value={form.paymentNote}
          onChangeText={(paymentNote) => change({ paymentNote })}
          maxLength={TEXT_MAX.paymentNote}
        />
        <TextField
          multiline
          label={t('description')}
          placeholder={t('descriptionPlaceholder')}
          value={form.description}
          onChangeText={(description) => change({ description })}
          maxLength={TEXT_MAX.description}
        />
        <Field label={t('photos', { max: AUCTION_MAX_IMAGES })}>
          <PhotoRow
            photos={form.photos}
            max={AUCTION_MAX_IMAGES}
            picking={picking}
            onAdd={pick}
            onRemove={({ uri }) =>
              change({ photos: form.photos.filter((photo) => photo.uri !== uri) })
            }
          />
        </Field>
        <Field label={t('gate')}>
          <Card className="px-4 py-1">
            <SwitchRow
              label={t('gateTitle')}
              hint={t('gateHint')}
              value={form.restrictUntrusted}
              onChange={(restrictUntrusted) => change({ restrictUntrusted })}
            />
          </Card>
        </Field>
      </FormFields>
      <Text className="text-xs leading-5 text-muted">
        <Trans t={t} i18nKey="notice" components={{ bold: <Text className="font-bold" /> }} />
      </Text>
      <SubmitButton
        label={t('submit')}
        busy={isSending}
        isUnanswered={isUnanswered}
        progress={progress || t('submitting')}
        picking={picking}
        missing={missing(form, now)}
        onPress={() => !blockIfPicking() && submit(form)}
      />
      <CloseTimePicker
        visible={isPickingEnd}
        title={t('endsPickerTitle')}
        initial={form.endsAt}
        onClose={() => setIsPickingEnd(false)}
        onConfirm={(endsAt) => {
          change({ endsAt })
          setIsPickingEnd(false)
        }}
      />
    </Page>
  )
}
