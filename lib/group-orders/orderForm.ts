import type { CatalogTag } from '@/lib/core/categories/catalogSearch'
import type { PickedImage } from '@/lib/core/images/albumPicker'
import { i18n } from '@/lib/core/texts/i18n'
import { wholeNumber } from '@/lib/core/texts/money'
import { GROUP_ORDER_MAX_ITEMS } from '@/lib/group-orders/orders'
import type { ImportedGroupOrderDraft } from '@/lib/group-orders/textParser'

export const OVERVIEW_PHOTOS_MAX = 9
export const VISIBILITIES = ['public', 'group', 'private'] as const

/** An item as it is typed. */
export interface FormItem {
  /** Tells the cards apart; no two of a form share one. */
  key: string
  title: string
  price: string
  maxQty: string
  perPersonLimit: string
  cat: CatalogTag | null
  image: PickedImage | null
}

/** A new order as it is typed; drafts store it under the same names. */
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

/** An empty form, or a draft with what it lacks. */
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
  // Keys of an earlier run may be in use again.
  items: draft.items?.map(newItem) ?? [newItem()],
})

/** What drafts of the form are like. */
export const EXAMPLE_ORDER = { ...startForm(0), descImages: [{ uri: '' }], invitees: [''] }

/** The form with another address for each photo, or without it. */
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

/** A limit that may be left open. */
const isLimit = (text: string) => !text.trim() || wholeNumber(text.trim()) !== null

export const itemValid = (item: FormItem): boolean =>
  !!item.title.trim() &&
  wholeNumber(item.price.trim()) !== null &&
  !!item.image &&
  isLimit(item.maxQty) &&
  isLimit(item.perPersonLimit)

/** What keeps the order from being opened, in one sentence. While drawing: `useLiveText`. */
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

/** Whether nothing was typed that an import would take away. */
export const isFormEmpty = (form: OrderForm): boolean =>
  ![form.title, form.desc, form.payNote, form.delivery].some((text) => text.trim()) &&
  !form.items.some((item) => item.title.trim() || item.price.trim() || item.image)

/** The form with what a pasted announcement told; the rest stays. */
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
