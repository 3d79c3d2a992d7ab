import type { Tables } from '@/lib/core/backend/database.types'
import { resolveRetiredCategory } from '@/lib/core/categories/categories'

export const MAX_TEMPLATES = 10
/** In code points: a simple emoji is one, a combined one several. */
export const MAX_TEMPLATE_NAME = 20
export const MAX_TEMPLATE_CATEGORIES = 30
const MAX_TEMPLATE_CATEGORIES_CHARS = 1000
const MAX_TEMPLATE_CAPTION = 2000
const MAX_TEMPLATE_SCALE = 20
const MAX_TEMPLATE_SHELVES = 20

/** What a template holds of a post. */
export type PostTemplateFields = Pick<
  Tables<'post_templates'>,
  'categories' | 'scale' | 'caption' | 'is_nsfw' | 'profile_only' | 'shelf_ids'
>

/** The fields of the compose form that templates read and write. */
export interface TemplateFormState {
  cats: readonly string[]
  scale: string | null
  caption: string
  nsfw: boolean
  profileOnly: boolean
  shelfSel: readonly string[]
}

const union = <Item>(...lists: readonly (readonly Item[])[]) => [...new Set(lists.flat())]

export function templateFromForm(form: TemplateFormState): PostTemplateFields {
  return {
    categories: union(form.cats),
    scale: form.scale || null,
    caption: form.caption.trimEnd() || null,
    is_nsfw: form.nsfw,
    profile_only: form.profileOnly,
    shelf_ids: union(form.shelfSel),
  }
}

export const templateIsEmpty = (fields: PostTemplateFields) =>
  !fields.categories.length &&
  !fields.scale &&
  !fields.caption?.trim() &&
  !fields.is_nsfw &&
  !fields.profile_only &&
  !fields.shelf_ids.length

export function validateTemplateFields(
  fields: PostTemplateFields,
): 'tooManyCategories' | 'invalid' | null {
  if (fields.categories.length > MAX_TEMPLATE_CATEGORIES) return 'tooManyCategories'
  const isInvalid =
    fields.categories.join(',').length > MAX_TEMPLATE_CATEGORIES_CHARS ||
    (fields.caption ?? '').length > MAX_TEMPLATE_CAPTION ||
    fields.scale === '' ||
    (fields.scale ?? '').length > MAX_TEMPLATE_SCALE ||
    fields.shelf_ids.length > MAX_TEMPLATE_SHELVES
  return isInvalid ? 'invalid' : null
}

/** Like `trim`, but also removes the control character U+0085 (next line). */
export const normalizeTemplateName = (name: string) => name.replace(/^[\s\x85]+|[\s\x85]+$/g, '')

export const truncateTemplateName = (name: string, max = MAX_TEMPLATE_NAME) =>
  normalizeTemplateName(Array.from(normalizeTemplateName(name)).slice(0, Math.max(0, max)).join(''))

export function validateTemplateName(name: string): 'empty' | 'tooLong' | null {
  const { length } = Array.from(normalizeTemplateName(name))
  if (!length) return 'empty'
  return length > MAX_TEMPLATE_NAME ? 'tooLong' : null
}

/** Proposes an unused name: the label of the first category, or a numbered one. */
export function defaultTemplateName(
  label: string | null,
  existing: readonly string[],
  numbered: (n: number) => string,
): string {
  const wanted = label && normalizeTemplateName(label) ? label : numbered(existing.length + 1)
  const base = truncateTemplateName(wanted)
  if (!existing.includes(base)) return base
  for (let k = 2; k < 1000; k++) {
    const suffix = ` ${k}`
    const name = truncateTemplateName(base, MAX_TEMPLATE_NAME - suffix.length) + suffix
    if (!existing.includes(name)) return name
  }
  return base
}

/** The values that exist now; what a template has beyond them is left out. */
interface TemplateApplyContext {
  categories: readonly string[]
  /** Only with `ok` does a code that is missing from `categories` count as deleted. */
  categoriesRemote: 'pending' | 'ok' | 'error'
  shelves: readonly string[]
  scales: readonly string[]
}

export interface TemplateApplyResult {
  form: TemplateFormState
  changed: boolean
  droppedCategories: number
  unverifiedCategories: number
  /** The template's scale, when it is no longer offered. */
  droppedScale: string | null
  captionSkipped: boolean
  droppedShelves: number
}

/** Adds a template to a form that may already hold something; only the scale is replaced. */
export function applyTemplateToForm(
  before: TemplateFormState,
  template: PostTemplateFields,
  { categories, categoriesRemote, shelves, scales }: TemplateApplyContext,
): TemplateApplyResult {
  const codes = union(template.categories.map(resolveRetiredCategory))
  const known = codes.filter((code) => categories.includes(code))
  const unknown = codes.length - known.length
  const hasScale = !!template.scale && scales.includes(template.scale)
  const shelfIds = union(template.shelf_ids)
  const foundShelves = shelfIds.filter((id) => shelves.includes(id))
  const caption = mergeCaption(before.caption, template.caption ?? '')

  const form: TemplateFormState = {
    cats: union(before.cats, known),
    scale: hasScale ? template.scale : before.scale,
    caption: caption ?? before.caption,
    nsfw: before.nsfw || template.is_nsfw,
    profileOnly: before.profileOnly || template.profile_only,
    shelfSel: union(before.shelfSel, foundShelves),
  }
  return {
    form,
    changed: !sameTemplateForm(before, form),
    droppedCategories: categoriesRemote === 'ok' ? unknown : 0,
    unverifiedCategories: categoriesRemote === 'ok' ? 0 : unknown,
    droppedScale: hasScale ? null : template.scale || null,
    captionSkipped: caption === null,
    droppedShelves: shelfIds.length - foundShelves.length,
  }
}

/** Adds the template's text to a caption. Null when there is no room for it. */
function mergeCaption(caption: string, added: string): string | null {
  const outline = added.trimEnd()
  if (caption.includes(outline.trim())) return caption
  const merged = caption.trim() ? `${caption.trimEnd()}\n\n${outline}` : outline
  return merged.length <= MAX_TEMPLATE_CAPTION ? merged : null
}

const sameSet = (a: readonly string[], b: readonly string[]) =>
  new Set(a).size === new Set(b).size && a.every((item) => b.includes(item))

export const sameTemplateForm = (a: TemplateFormState, b: TemplateFormState) =>
  a.scale === b.scale &&
  a.caption === b.caption &&
  a.nsfw === b.nsfw &&
  a.profileOnly === b.profileOnly &&
  sameSet(a.cats, b.cats) &&
  sameSet(a.shelfSel, b.shelfSel)

export type MoveDirection = 'up' | 'down'

/** Returns the rows to write when a template swaps with its neighbour. Repairs gaps and ties. */
export function planReorder(
  list: readonly { id: string; sort_order: number }[],
  index: number,
  direction: MoveDirection,
): { id: string; sort_order: number }[] {
  const neighbour = direction === 'up' ? index - 1 : index + 1
  const moved = list[index]
  const other = list[neighbour]
  if (!moved || !other) return []
  const order = [...list]
  order[index] = other
  order[neighbour] = moved
  return order.flatMap(({ id, sort_order }, place) =>
    sort_order === place ? [] : [{ id, sort_order: place }],
  )
}
