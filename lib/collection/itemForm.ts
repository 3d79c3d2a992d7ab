import type {
  CollectionItemPatch,
  CollectionItemRecord,
  CollectionPhotoRecord,
  CollectionStatus,
} from '@/lib/collection/items'
import type { CatalogModel } from '@/lib/core/categories/catalogSearch'
import { UserFacingError, userMessageWithRule } from '@/lib/core/texts/errors'
import { i18n } from '@/lib/core/texts/i18n'

export const NAME_MAX = 200
export const BRAND_MAX = 100
export const CHANNEL_MAX = 30
export const NOTE_MAX = 300
const PRICE_MAX = 2_147_483_647

// What an item is called --------------------------------------------------------------------------

/** Older versions of the app stored this as the name of items without one. */
const STORED_AS_UNNAMED = '未命名收藏'

type Named = Pick<CollectionItemRecord, 'custom_name' | 'name_unavailable' | 'catalog_items'>

/** The member's own name for an item; empty without one. */
function collectionCustomName({ custom_name, name_unavailable }: Named): string {
  const name = custom_name?.trim() ?? ''
  if (name_unavailable || (name === STORED_AS_UNNAMED && name_unavailable !== false)) return ''
  return name
}

/** The name that a post or a form starts with; empty for an item without a name. */
export const collectionComposeName = (item: Named): string =>
  collectionCustomName(item) || (item.catalog_items?.name.trim() ?? '')

/** Components call it through `useLiveText`. */
export const collectionName = (item: Named): string =>
  collectionComposeName(item) || i18n.t('collection:v2.unnamed')

export const collectionBrand = ({
  custom_brand,
  catalog_items,
}: Pick<CollectionItemRecord, 'custom_brand' | 'catalog_items'>): string =>
  custom_brand?.trim() || (catalog_items?.brand ?? '')

// The form ----------------------------------------------------------------------------------------

export interface CollectionFormValues {
  name: string
  brand: string
  /** A name or brand that isn't custom follows the catalog. */
  nameIsCustom: boolean
  brandIsCustom: boolean
  allowUnnamed: boolean
  status: CollectionStatus
  /** As typed. */
  price: string
  channel: string
  note: string
  condition: string | null
}

export const formOfItem = (item: CollectionItemRecord): CollectionFormValues => ({
  name: collectionComposeName(item),
  brand: collectionBrand(item),
  nameIsCustom: !!collectionCustomName(item),
  brandIsCustom: !!item.custom_brand,
  allowUnnamed: !!item.catalog_items || !!item.name_unavailable,
  status: item.status,
  price: item.purchase_price?.toString() ?? '',
  channel: item.purchase_channel ?? '',
  note: item.note ?? '',
  condition: item.box_condition,
})

export const formOfNewItem = (
  catalog: CatalogModel | null,
  name: string,
  status: CollectionStatus,
): CollectionFormValues => ({
  name: catalog?.name ?? name,
  brand: catalog?.brand ?? '',
  nameIsCustom: !catalog,
  brandIsCustom: !catalog,
  allowUnnamed: !!catalog,
  status,
  price: '',
  channel: '',
  note: '',
  condition: null,
})

const fieldsOf = (
  form: CollectionFormValues,
  photos: CollectionPhotoRecord[],
): CollectionItemPatch => ({
  custom_name: (form.nameIsCustom && form.name.trim()) || null,
  custom_brand: (form.brandIsCustom && form.brand.trim()) || null,
  status: form.status,
  photos,
  purchase_price: form.price.trim() ? Number(form.price) : null,
  purchase_channel: form.channel.trim() || null,
  note: form.note.trim() || null,
  box_condition: form.condition,
})

/** Returns the values to save. Throws a `UserFacingError` if a field is invalid. */
export function collectionFormPatch(
  form: CollectionFormValues,
  photos: CollectionPhotoRecord[],
): CollectionItemPatch {
  const name = form.name.trim()
  if ((!name && !form.allowUnnamed) || name.length > NAME_MAX) {
    throw new UserFacingError(i18n.t('collection:v2.nameRequired'))
  }
  const price = form.price.trim()
  if (!/^[0-9]*$/.test(price) || Number(price) > PRICE_MAX) {
    throw new UserFacingError(i18n.t('collection:action.invalidPrice'))
  }
  if (form.brand.trim().length > BRAND_MAX) {
    throw new UserFacingError(i18n.t('collection:v2.tooLong'))
  }
  return fieldsOf(form, photos)
}

/**
 * Returns only the fields that the form changes, since the others may be newer on the backend.
 * Fields that were sent before are included: they may have been stored although the response was
 * lost.
 */
export function changedFields(
  item: CollectionItemRecord,
  patch: CollectionItemPatch,
  sent: Partial<CollectionItemPatch> = {},
): Partial<CollectionItemPatch> {
  const before = fieldsOf(formOfItem(item), item.photos)
  const keys = Object.keys(patch) as (keyof CollectionItemPatch)[]
  return Object.fromEntries(
    keys.filter((key) => key in sent || patch[key] !== before[key]).map((key) => [key, patch[key]]),
  )
}

/** Why an item couldn't be saved. */
export const collectionSaveError = (error: unknown): string =>
  userMessageWithRule(error, i18n.t('collection:v2.saveRetry'))
