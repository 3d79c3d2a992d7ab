import type { CatalogTag } from '@/lib/core/categories/catalogSearch'
import type { PickedImage } from '@/lib/core/images/albumPicker'
import { i18n } from '@/lib/core/texts/i18n'
import { parsePositiveInteger } from '@/lib/core/texts/money'
import { GROUP_ORDER_MAX_ITEMS } from '@/lib/group-orders/orders'
import type { ImportedGroupOrderDraft } from '@/lib/group-orders/textParser'

export const OVERVIEW_PHOTOS_MAX = 9
export const VISIBILITIES = ['public', 'group', 'private'] as const

/** An item as it is typed. */
export interface FormItem {
  /** Identifies the item's card; unique within the form. */
  key: string
  title: string
  price: string
  maxQty: string
  perPersonLimit: string
  cat: CatalogTag | null
  image: PickedImage | null
}

/** A new order as it is typed. Drafts are stored with the same field names. */
export interface OrderForm {
  title: string
  desc: string
  methods: string[]
  payNote: string
  closeAtISO: string
  delivery: string
  restrictUntrusted: boolean
  orderScale: string | null
  maxQty: string
  items: FormItem[]
  descImages: PickedImage[]
  vis: (typeof VISIBILITIES)[number]
  groupId: string | null
  invitees: string[]
}

let keys = 0
export const newItem = (values: Partial<FormItem> = {}): FormItem => ({
  title: '',
  price: '',
  maxQty: '',
  perPersonLimit: '',
  cat: null,
  image: null,
  ...values,
  key: `i${++keys}`,
})

const WEEK_MS = 7 * 86_400_000

/** An empty form, or a draft with default values for the fields that it lacks. */
export const startForm = (now: number, draft: Partial<OrderForm> = {}): OrderForm => ({
  title: '',
  desc: '',
  methods: ['bank_transfer'],
  payNote: '',
  closeAtISO: new Date(now + WEEK_MS).toISOString(),
  delivery: '',
  restrictUntrusted: false,
  orderScale: null,
  maxQty: '',
  descImages: [],
  vis: 'public',
  groupId: null,
  invitees: [],
  ...draft,
  // The items of a draft get new keys, since their old ones may be in use again.
  items: draft.items?.map(newItem) ?? [newItem()],
})

/** A sample of the form's shape. Stored drafts of another shape are ignored. */
export const EXAMPLE_ORDER = { ...startForm(0), descImages: [{ uri: '' }], invitees: [''] }

/** Replaces each photo's URI by the result of `change`; null removes the photo. */
export function mapFormPhotos<Part extends Partial<OrderForm>>(
  form: Part,
  change: (uri: string) => string | null,
): Part {
  const changed = (photo: PickedImage | null) => {
    const uri = photo && change(photo.uri)
    return photo && uri ? { ...photo, uri } : null
  }
  return {
    ...form,
    ...(form.descImages && {
      descImages: form.descImages.map(changed).filter((photo) => photo !== null),
    }),
    ...(form.items && {
      items: form.items.map((item) => ({ ...item, image: changed(item.image) })),
    }),
  }
}

/** Whether a text is a valid limit. An empty text means that there is none. */
const isLimit = (text: string) => !text.trim() || parsePositiveInteger(text.trim()) !== null

export const itemValid = (item: FormItem): boolean =>
  !!item.title.trim() &&
  parsePositiveInteger(item.price.trim()) !== null &&
  !!item.image &&
  isLimit(item.maxQty) &&
  isLimit(item.perPersonLimit)

/** What the form still needs, in one sentence. Components call it through `useLiveText`. */
export function whatIsMissing(form: OrderForm, now: number): string | null {
  const missing = [
    !form.title.trim() && i18n.t('groupbuy:new.missing.title'),
    !form.methods.length && i18n.t('groupbuy:new.missing.payment'),
    Date.parse(form.closeAtISO) <= now && i18n.t('groupbuy:new.missing.futureClose'),
    form.vis === 'group' && !form.groupId && i18n.t('groupbuy:new.missing.group'),
    !(form.items.length && form.items.every(itemValid)) && i18n.t('groupbuy:new.missing.items'),
    !isLimit(form.maxQty) && i18n.t('groupbuy:new.missing.maxQty'),
  ].filter((entry) => !!entry)
  if (!missing.length) return null
  return i18n.t('groupbuy:new.missing.prefix', {
    list: missing.join(i18n.t('groupbuy:shared.sep')),
  })
}

/** Whether no text, price or item photo was entered yet: an import then needs no confirmation. */
export const isFormEmpty = (form: OrderForm): boolean =>
  ![form.title, form.desc, form.payNote, form.delivery].some((text) => text.trim()) &&
  !form.items.some((item) => item.title.trim() || item.price.trim() || item.image)

/** Fills in what was read from a pasted announcement; the other fields stay as they are. */
export function withImport(form: OrderForm, read: ImportedGroupOrderDraft): OrderForm {
  const numberText = (value: number | null) => (value === null ? '' : String(value))
  return {
    ...form,
    title: read.title || form.title,
    desc: read.description || form.desc,
    methods: read.paymentMethods.length ? read.paymentMethods : form.methods,
    payNote: read.paymentNote || form.payNote,
    closeAtISO: read.closeAtISO ?? form.closeAtISO,
    delivery: read.expectedDelivery || form.delivery,
    items: read.items.length
      ? read.items.slice(0, GROUP_ORDER_MAX_ITEMS).map((item) =>
          newItem({
            title: item.title,
            price: String(item.price),
            maxQty: numberText(item.maxQty),
            perPersonLimit: numberText(item.perPersonLimit),
          }),
        )
      : form.items,
  }
}
