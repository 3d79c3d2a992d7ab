import { useLocalSearchParams } from 'expo-router'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { Text, View } from 'react-native'

import { Button } from '@/components/core/Button'
import { Card } from '@/components/core/Card'
import { Field } from '@/components/core/Field'
import { FormFields } from '@/components/core/FormFields'
import { Page } from '@/components/core/Page'
import { pageStateOf, type Notice } from '@/components/core/PageNotice'
import { PhotoRow } from '@/components/core/PhotoRow'
import { PostReorderModal } from '@/components/core/PostReorderModal'
import { PriceField } from '@/components/core/PriceField'
import { SubmitButton } from '@/components/core/SubmitButton'
import { SwitchRow } from '@/components/core/SwitchRow'
import { TextField } from '@/components/core/TextField'
import { ConditionFields } from '@/components/market/ConditionFields'
import { TradeTerms } from '@/components/market/TradeTerms'
import { useGuestMode } from '@/lib/core/session/session'
import { useLiveText } from '@/lib/core/texts/liveText'
import { legacyHintFor } from '@/lib/market/condition'
import {
  canSave,
  useEditedListing,
  useListingEditForm,
  type EditedListing,
  type ListingPhoto,
} from '@/lib/market/listingEdit'
import { DESCRIPTION_MAX, LISTING_MAX_IMAGES, listingName } from '@/lib/market/listings'
import { canSelfRestore, moderatedNotice } from '@/lib/market/moderation'
import { useSaveListing } from '@/lib/market/saveListing'

/** The form in which sellers edit their listing. */
export function EditListing() {
  const { id } = useLocalSearchParams<{ id: string }>()
  const { t } = useTranslation('listing')
  const takenDown = useLiveText(moderatedNotice)
  const { memberUid } = useGuestMode()
  const { listing, query } = useEditedListing(id)
  const isOwn = !!listing && listing.seller_id === memberUid
  if (isOwn && canSelfRestore(listing)) return <EditForm listing={listing} />

  function notice(): Notice | 'loading' {
    if (isOwn) return { kind: 'forbidden', title: t('edit.cannotEdit'), hint: takenDown() }
    if (listing) {
      return { kind: 'forbidden', title: t('edit.noPermission'), hint: t('edit.noPermissionHint') }
    }
    return pageStateOf(query, {
      title: t('detail.loadFailed'),
      hint: t('detail.loadFailedHint'),
    })
  }
  return <Page title={t('edit.title')} state={notice()} />
}

function EditForm({ listing }: { listing: EditedListing }) {
  const { t } = useTranslation('listing')
  const { form, change, picks } = useListingEditForm(listing)
  const { save, isSaving, progress, changeCount } = useSaveListing(listing, form)
  const maker = [listing.catalog_items?.brand, listing.catalog_items?.series]
  return (
    <Page title={t('edit.title')}>
      <Card className="gap-0.5 p-4">
        <Text className="text-xs text-muted">{t('edit.product')}</Text>
        <Text className="text-base font-bold text-ink">{listingName(listing) ?? t('unnamed')}</Text>
        {maker.some(Boolean) && (
          <Text className="text-sm text-muted">{maker.filter(Boolean).join('｜')}</Text>
        )}
      </Card>
      <FormFields locked={isSaving}>
        <PriceField
          label={t('form.price')}
          placeholder={t('form.pricePlaceholder')}
          hint={t('form.priceHint')}
          value={form.price}
          onChangeText={(price) => change({ price })}
        />
        <Card className="px-4 py-1">
          <SwitchRow
            label={t('form.negotiable')}
            value={form.negotiable}
            onChange={(negotiable) => change({ negotiable })}
          />
        </Card>
        <ConditionFields value={form} onChange={change} legacyHint={legacyHintFor(listing)} />
        <TradeTerms
          methods={form.methods}
          onMethods={(methods) => change({ methods })}
          area={form.area}
          onArea={(area) => change({ area })}
        />
        <TextField
          multiline
          label={t('form.description')}
          placeholder={t('form.descriptionPlaceholder')}
          value={form.description}
          onChangeText={(description) => change({ description })}
          maxLength={DESCRIPTION_MAX}
        />
        <PhotoFields
          photos={form.photos}
          onChange={(photos) => change({ photos })}
          onAdd={picks.pick}
          picking={picks.picking}
        />
      </FormFields>
      <SubmitButton
        label={changeCount ? t('edit.save', { count: changeCount }) : t('edit.unchanged')}
        busy={isSaving}
        progress={progress}
        picking={picks.picking}
        disabled={!changeCount || !canSave(form)}
        onPress={() => picks.blockIfPicking() || save()}
      />
    </Page>
  )
}

interface PhotoFieldsProps {
  photos: readonly ListingPhoto[]
  onChange: (photos: ListingPhoto[]) => void
  onAdd: () => void
  picking: boolean
}

function PhotoFields({ photos, onChange, onAdd, picking }: PhotoFieldsProps) {
  const { t } = useTranslation('listing')
  const [isSorting, setIsSorting] = useState(false)
  const arrange = (uris: string[]) => {
    const first = uris.flatMap((uri) => photos.find((photo) => photo.uri === uri) ?? [])
    onChange([...first, ...photos.filter((photo) => !first.includes(photo))])
    setIsSorting(false)
  }
  return (
    <View>
      <Field
        label={t('form.photos', { max: LISTING_MAX_IMAGES })}
        hint={t('edit.photosHint')}
        right={
          photos.length > 1 && (
            <Button
              variant="ghost"
              size="sm"
              label={t('edit.reorder')}
              disabled={picking}
              onPress={() => setIsSorting(true)}
              className="-my-2 -mr-4"
            />
          )
        }
      >
        <PhotoRow
          photos={photos.map((photo) => ({
            ...photo,
            tag: photo.storedPath ? undefined : t('edit.newBadge'),
          }))}
          max={LISTING_MAX_IMAGES}
          onAdd={onAdd}
          onRemove={({ uri }) => onChange(photos.filter((photo) => photo.uri !== uri))}
          picking={picking}
        />
      </Field>
      <PostReorderModal
        visible={isSorting}
        items={photos.map(({ uri, storedPath }, index) => ({
          id: uri,
          thumb: storedPath,
          localUri: storedPath ? undefined : uri,
          caption: storedPath ? t('edit.reorderPhoto', { n: index + 1 }) : t('edit.reorderCaption'),
        }))}
        onSave={arrange}
        onClose={() => setIsSorting(false)}
        saving={false}
        bucket="listing-images"
        title={t('edit.reorderTitle')}
        words={{
          ordered: t('edit.reorderFirst'),
          orderedEmpty: t('edit.reorderFirstEmpty'),
          others: t('edit.reorderOthers'),
          othersEmpty: t('edit.reorderOthersEmpty'),
          moveUpLabel: t('edit.reorderUp'),
          moveDownLabel: t('edit.reorderDown'),
        }}
      />
    </View>
  )
}
