import { i18n } from '@/lib/core/texts/i18n'
import { boxConditionLabel, DEFECTS, DISCLOSURES, tradeOptionLabel } from '@/lib/core/texts/options'

// Older listings have one of BOX_CONDITIONS in `box_condition`, instead of `opened_state` and
// `box_state`.

/** "Opened". No new state replaces it, since it doesn't tell whether the item was used. */
export const LEGACY_OPENED = '已拆封'

/** The condition and description of an item, as its seller enters them. */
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

/** The disclosures to store: those that fit the item, in the order of `DISCLOSURES`. */
export const normalizeDisclosures = (
  openedState: string | null | undefined,
  disclosures: readonly string[] | null | undefined,
): string[] =>
  DISCLOSURES.filter(
    (code) =>
      disclosures?.includes(code) && (code !== 'unchecked_sealed' || openedState === 'sealed'),
  )

/** The spec of one item of a batch: its own if it has one, else the shared one. */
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

/** The condition of a listed item in one line. Components call it through `useLiveText`. */
export function conditionText(row: StoredCondition): string | null {
  const opened = row.opened_state
    ? tradeOptionLabel('openedState', row.opened_state)
    : row.box_condition === LEGACY_OPENED && boxConditionLabel(LEGACY_OPENED)
  const box = row.box_state ? tradeOptionLabel('boxState', row.box_state) : null
  if (opened || box) return joined([opened, box])
  return row.box_condition ? boxConditionLabel(row.box_condition) : null
}

/** The old condition, if the new fields don't tell it. The edit form reminds the seller of it. */
export function legacyHintFor(row: StoredCondition): string | null {
  if (!row.opened_state && row.box_condition === LEGACY_OPENED) return LEGACY_OPENED
  return row.opened_state || row.box_state ? null : row.box_condition || null
}

/**
 * Whether the seller must choose an opened state before saving. Saving clears the old condition, so
 * a box state alone would hide that the item was opened.
 */
export const needsOpenedStateForLegacy = (
  legacyHint: string | null,
  openedState: string | null,
  boxState: string | null,
): boolean => legacyHint === LEGACY_OPENED && !openedState && !!boxState && boxState !== 'intact'
