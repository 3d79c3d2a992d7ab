/*
 * Derives what the screen shows from the page host's events, one event at a time, without changing
 * the earlier state. Load and failure events set the status and put everything else back to its
 * initial value, while mode changes and UI messages count only when the status is 'ready'. An
 * event without effect returns the same object, so callers can compare by identity.
 */
import type { LabMode } from '@/lib/cabinet/page/labMessages'
import type { LabViewEvent } from '@/lib/cabinet/page/pageHost'
import type { QualityState } from '@/lib/cabinet/page/uiChannel'

/**
 * No event leads out of 'terminated'; the state has to start again from INITIAL_LAB_VIEW.
 */
type LabViewStatus = 'loading' | 'ready' | 'failed' | 'terminated'

/** What the screen knows of the page in its web view. */
export interface LabViewState {
  status: LabViewStatus
  mode: LabMode
  /** Undefined until the page has reported it. */
  quality?: QualityState
  showLog: boolean
  /** A new symbol each time the screen reader's focus should return to the quality button. */
  returnQualityFocus?: symbol
}

export const INITIAL_LAB_VIEW: LabViewState = { status: 'loading', mode: 'edit', showLog: false }

/** The status after a load or a failure; undefined for other events. */
function nextLabViewStatus(
  status: LabViewStatus,
  event: LabViewEvent['type'],
): LabViewStatus | undefined {
  // A load's end doesn't clear a failure, since an error page finishes loading too. httpError then
  // loadEnd stays 'failed'; with a loadStart in between it becomes 'ready'.
  const next = {
    loadStart: 'loading',
    loadEnd: status === 'failed' ? 'failed' : 'ready',
    httpError: 'failed',
    loadError: 'failed',
    processTerminated: 'terminated',
    renderProcessGone: 'terminated',
  } as const
  if (!(event in next)) return undefined
  return status === 'terminated' ? status : next[event as keyof typeof next]
}

/**
 * Compares by value, because a repeated report arrives as a new object and should leave the view
 * as it is.
 */
const isSame = (a: QualityState | undefined, b: QualityState) =>
  a?.level === b.level && a.real === b.real && a.panelOpen === b.panelOpen

interface Screen {
  isFocused: boolean
  diagnostics: boolean
}

export function labViewAfter(
  view: LabViewState,
  event: LabViewEvent,
  screen: Screen,
): LabViewState {
  const closed = { ...view, showLog: false, returnQualityFocus: undefined }
  if (event.type === 'uiReset') return { ...closed, quality: undefined }
  if (event.type === 'mode') {
    return view.status === 'ready' && event.mode !== view.mode
      ? { ...closed, mode: event.mode }
      : view
  }
  if (event.type !== 'uiMessage') {
    const status = nextLabViewStatus(view.status, event.type)
    // A load's end resets as well, so mode and quality have to be reported after it.
    return status ? { ...INITIAL_LAB_VIEW, status } : view
  }
  if (view.status !== 'ready') return view
  const { message } = event
  if (message.type === 'quality_state') {
    const { level, real, panelOpen } = message
    if (isSame(view.quality, message)) return view
    return {
      ...view,
      quality: { level, real, panelOpen },
      returnQualityFocus: panelOpen ? undefined : view.returnQualityFocus,
    }
  }
  // Until the page has reported its quality state, requests for focus or the log are ignored.
  const isEditing = screen.isFocused && view.mode === 'edit' && view.quality && !view.showLog
  if (!isEditing) return view
  if (message.type === 'panel_closed') {
    // The quality state with panelOpen false must come before panel_closed; otherwise the panel
    // still counts as open and the focus stays put.
    return view.quality?.panelOpen ? view : { ...view, returnQualityFocus: Symbol('return') }
  }
  // Every message type not handled above ends here and opens the log, so a new type needs its own
  // branch first.
  return screen.diagnostics ? { ...closed, showLog: true } : view
}
