import AsyncStorage from '@react-native-async-storage/async-storage'
import { useEffect } from 'react'
import { create } from 'zustand'

import { inOrder } from '@/lib/core/inOrder'
import type { GuestMode } from '@/lib/core/session/session'
import type { ChecklistVisibility } from '@/lib/feed/gettingStarted'

export const GUIDE_VERSION = 'v1'

const GUIDE_FLAGS = [
  'cardShown',
  'cardDismissed',
  'chipHintShown',
  'chipHintDismissed',
  'exploreHintShown',
  'exploreHintDismissed',
  'completedCategory',
  'completedMarket',
] as const
export type GuideFlag = (typeof GUIDE_FLAGS)[number]
export type GuideFlags = Partial<Record<GuideFlag, true>>

export type GuideHint = 'chipHint' | 'exploreHint'
export type GuideSurface = 'card' | GuideHint

/** The reader that the flags belong to: a member, or the guest on this device. */
export type GuideScope = `member:${string}` | 'guest'

/** What the guide did since the app started; it is stored nowhere. */
interface GuideRun {
  shown: Partial<Record<GuideScope, readonly GuideSurface[]>>
  /** The hint that was shown since the app started: only one, even if another member signs in. */
  hint: GuideHint | null
  checklistSeen: readonly GuideScope[]
  endedCardStays: readonly GuideScope[]
}

export interface GuideSnapshot {
  scope: GuideScope | null
  status: 'idle' | 'loading' | 'ready' | 'unavailable'
  flags: GuideFlags
  run: GuideRun
}

export const useGuideStore = create<GuideSnapshot>()(() => ({
  scope: null,
  status: 'idle',
  flags: {},
  run: { shown: {}, hint: null, checklistSeen: [], endedCardStays: [] },
}))

const changeRun = (change: Partial<GuideRun>) =>
  useGuideStore.setState(({ run }) => ({ run: { ...run, ...change } }))

export function guideScope({
  memberUid,
  isGuestReader,
}: Pick<GuestMode, 'memberUid' | 'isGuestReader'>): GuideScope | null {
  if (memberUid) return `member:${memberUid}`
  return isGuestReader ? 'guest' : null
}

export const guideStorageKey = (scope: GuideScope) => `discoveryGuide:${GUIDE_VERSION}:${scope}`

export function parseGuideFlags(text: string | null | undefined): GuideFlags {
  let stored: unknown
  try {
    stored = JSON.parse(text || '{}')
  } catch {
    return {}
  }
  if (typeof stored !== 'object' || stored === null) return {}
  const set = new Map<string, unknown>(Object.entries(stored))
  return Object.fromEntries(
    GUIDE_FLAGS.filter((flag) => set.get(flag) === true).map((flag) => [flag, true]),
  )
}

/** Each write contains all flags, so writes must run in order. A failed one does little harm. */
function storeFlags(scope: GuideScope, flags: GuideFlags): void {
  const text = JSON.stringify(flags)
  const key = guideStorageKey(scope)
  inOrder(key, () => AsyncStorage.setItem(key, text)).catch(() => {})
}

let loads = 0

/** Makes a reader's flags the current ones and loads them. */
export async function setGuideScope(scope: GuideScope | null): Promise<void> {
  if (scope === useGuideStore.getState().scope) return
  const load = ++loads
  useGuideStore.setState({ scope, status: scope ? 'loading' : 'idle', flags: {} })
  if (!scope) return
  try {
    const stored = parseGuideFlags(await AsyncStorage.getItem(guideStorageKey(scope)))
    if (load !== loads) return
    const marked = useGuideStore.getState().flags
    const flags = { ...stored, ...marked }
    useGuideStore.setState({ status: 'ready', flags })
    if (Object.keys(marked).length) storeFlags(scope, flags)
  } catch {
    if (load === loads) useGuideStore.setState({ status: 'unavailable' })
  }
}

export function useDiscoveryGuide(scope: GuideScope | null): GuideSnapshot {
  useEffect(() => void setGuideScope(scope), [scope])
  return useGuideStore()
}

/** Sets a flag of the current reader for good. */
export function markGuide(flag: GuideFlag, scope = useGuideStore.getState().scope): void {
  const current = useGuideStore.getState()
  if (!scope || scope !== current.scope || current.flags[flag]) return
  const flags: GuideFlags = { ...current.flags, [flag]: true }
  useGuideStore.setState({ flags })
  if (current.status === 'ready') storeFlags(scope, flags)
}

/** Notes that a surface came on screen; true the first time in this run of the app. */
export function markGuideShown(surface: GuideSurface): boolean {
  const { scope, run } = useGuideStore.getState()
  const shown = (scope && run.shown[scope]) ?? []
  if (!scope || shown.includes(surface)) return false
  changeRun({
    shown: { ...run.shown, [scope]: [...shown, surface] },
    hint: surface === 'card' ? run.hint : surface,
  })
  markGuide(`${surface}Shown`)
  return true
}

export function markChecklistSeen(scope = useGuideStore.getState().scope): void {
  const { checklistSeen } = useGuideStore.getState().run
  if (scope && !checklistSeen.includes(scope))
    changeRun({ checklistSeen: [...checklistSeen, scope] })
}

/** Call it when the reader leaves the home screen: a card that was shown there doesn't return. */
export function endCardStay(): void {
  const { scope, run } = useGuideStore.getState()
  if (!scope || !run.shown[scope]?.includes('card') || run.endedCardStays.includes(scope)) return
  changeRun({ endedCardStays: [...run.endedCardStays, scope] })
}

export interface GuideSession {
  shownThisSession: readonly GuideSurface[]
  hintThisSession: GuideHint | null
  checklistSeenThisSession: boolean
  cardStayEnded: boolean
}

/** What this run of the app has shown a reader. Components pass the snapshot that they render. */
export function sessionInfo(
  scope: GuideScope | null,
  { run }: Pick<GuideSnapshot, 'run'> = useGuideStore.getState(),
): GuideSession {
  return {
    shownThisSession: (scope && run.shown[scope]) ?? [],
    hintThisSession: run.hint,
    checklistSeenThisSession: !!scope && run.checklistSeen.includes(scope),
    cardStayEnded: !!scope && run.endedCardStays.includes(scope),
  }
}

const usedKeys = new Set<string>()

/** True the first time that a key is passed in this run of the app. */
export function onceThisSession(key: string): boolean {
  if (usedKeys.has(key)) return false
  usedKeys.add(key)
  return true
}

export type CardVariant = 'both' | 'category' | 'market'

/** What the card still has to teach; null once both goals are reached. */
export function cardVariant({
  completedCategory,
  completedMarket,
}: GuideFlags): CardVariant | null {
  if (completedCategory) return completedMarket ? null : 'market'
  return completedMarket ? 'category' : 'both'
}

type Decided = Pick<GuideSnapshot, 'scope' | 'status' | 'flags'>

const isReadyFor = (scope: GuideScope | null, { status, scope: loaded }: Decided) =>
  !!scope && loaded === scope && status === 'ready'

/**
 * What to show above the first post. The checklist has priority: after it was shown, the discovery
 * card waits until the app is started again.
 */
export function decideHomeSlot(
  checklist: ChecklistVisibility,
  snapshot: Decided,
  scope: GuideScope | null,
  info: GuideSession,
): 'checklist' | 'discovery' | null {
  if (checklist === 'pending') return null
  if (checklist === 'visible') return 'checklist'
  if (info.checklistSeenThisSession || !isReadyFor(scope, snapshot)) return null
  const { flags } = snapshot
  if (flags.cardDismissed || !cardVariant(flags)) return null
  const isOnShow = info.shownThisSession.includes('card') && !info.cardStayEnded
  return flags.cardShown && !isOnShow ? null : 'discovery'
}

/**
 * Whether to show a hint. Once shown, it stays until it is dismissed, the reader has filtered by
 * category, or the app is closed. No other hint is shown before the app is started again.
 */
export function decideHint(
  hint: GuideHint,
  snapshot: Decided,
  scope: GuideScope | null,
  info: GuideSession,
): boolean {
  const { flags } = snapshot
  if (!isReadyFor(scope, snapshot)) return false
  if (flags.completedCategory || flags[`${hint}Dismissed`]) return false
  if (info.hintThisSession) return info.hintThisSession === hint
  return !info.shownThisSession.includes('card') && !flags[`${hint}Shown`]
}

interface ViewableItem {
  isViewable: boolean
  item: { id: string; categories: readonly string[] | null }
}

/** The first post in view whose category chips can carry the hint. */
export function pickChipHintCandidate(viewableItems: readonly ViewableItem[]): string | null {
  const found = viewableItems.find(({ isViewable, item }) => isViewable && item.categories?.length)
  return found?.item.id ?? null
}
