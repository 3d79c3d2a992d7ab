import { i18n } from '@/lib/core/texts/i18n'
import { boxConditionLabel, DEFECTS, DISCLOSURES, tradeOptionLabel } from '@/lib/core/texts/options'

// Older listings describe their item by one of BOX_CONDITIONS instead of the two states.

/** Doesn't tell whether the item was used, so the seller has to say it anew. */
export const LEGACY_OPENED = '已拆封'

/** What the forms let a seller say about an item. */
export interface ListingSpec {
  authenticity: string
  openedState: string | null
  boxState: string | null
  /** In the order in which they were ticked. */
  disclosures: readonly string[]
  description: string
}

export type ConditionValue = Omit<ListingSpec, 'description'>

interface StoredCondition {
  opened_state?: string | null
  box_state?: string | null
  box_condition?: string | null
}

const LEGACY_STATES: Record<string, Partial<Pick<ListingSpec, 'openedState' | 'boxState'>>> = {
  全新未拆: { openedState: 'sealed' },
  二手良好: { openedState: 'used' },
  盒損: { boxState: 'damaged' },
  無外盒: { boxState: 'no_box' },
}

export const legacyToCondition = (
  boxCondition: string | null | undefined,
): Pick<ListingSpec, 'openedState' | 'boxState'> => ({
  openedState: null,
  boxState: null,
  ...LEGACY_STATES[boxCondition ?? ''],
})

/** The disclosures to store: those that fit the item, in their own order. */
export const normalizeDisclosures = (
  openedState: string | null | undefined,
  disclosures: readonly string[] | null | undefined,
): string[] =>
  DISCLOSURES.filter(
    (code) =>
      disclosures?.includes(code) && (code !== 'unchecked_sealed' || openedState === 'sealed'),
  )

/** What holds for one item of a batch: its own description if it has one, else that of all. */
export function effectiveSpec(shared: ListingSpec, override: ListingSpec | null): ListingSpec {
  const spec = override ?? shared
  return { ...spec, disclosures: normalizeDisclosures(spec.openedState, spec.disclosures) }
}

const joined = (parts: readonly (string | null | false)[]) =>
  parts.filter(Boolean).join(i18n.t('listing:condition.separator'))

export function specSummary(spec: ListingSpec): string {
  const count = normalizeDisclosures(spec.openedState, spec.disclosures).length
  return joined([
    tradeOptionLabel('authenticity', spec.authenticity),
    spec.openedState && tradeOptionLabel('openedState', spec.openedState),
    spec.boxState && tradeOptionLabel('boxState', spec.boxState),
    count > 0 && i18n.t('listing:condition.disclosureCount', { count }),
  ])
}

export const disclosureView = (disclosures: readonly string[]) => ({
  labels: disclosures.map((code) => tradeOptionLabel('disclosure', code)),
  hasDefect: disclosures.some((code) => (DEFECTS as readonly string[]).includes(code)),
})

/** The condition of an offered item in one line. While drawing: `useLiveText`. */
export function conditionText(row: StoredCondition): string | null {
  const opened = row.opened_state
    ? tradeOptionLabel('openedState', row.opened_state)
    : row.box_condition === LEGACY_OPENED && boxConditionLabel(LEGACY_OPENED)
  const box = row.box_state ? tradeOptionLabel('boxState', row.box_state) : null
  if (opened || box) return joined([opened, box])
  return row.box_condition ? boxConditionLabel(row.box_condition) : null
}

/** What an older listing said and its new fields don't: to be shown while the seller edits it. */
export function legacyHintFor(row: StoredCondition): string | null {
  if (!row.opened_state && row.box_condition === LEGACY_OPENED) return LEGACY_OPENED
  return row.opened_state || row.box_state ? null : row.box_condition || null
}

/** Saving replaces the old word: that the item was opened would be lost behind its box. */
export const needsOpenedStateForLegacy = (
  legacyHint: string | null,
  openedState: string | null,
  boxState: string | null,
): boolean => legacyHint === LEGACY_OPENED && !openedState && !!boxState && boxState !== 'intact'
