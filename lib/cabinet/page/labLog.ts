/*
 * Folds the page's events into a log of limited size and formats it for copying. labLogAfter
 * copies the log, updates the latest probe and the pacing figures, and appends the line that
 * lineOf makes of the event, if there is one. The line's kind decides which of two lists it joins;
 * each list is cut on its own, and they are merged by time only when read. Earlier logs are left
 * unchanged, so EMPTY_LAB_LOG can be shared as a starting value.
 */
import type { Fields } from '@/lib/cabinet/model/ownKeys'
import { oneLine } from '@/lib/cabinet/page/labMessages'
import type { LabViewEvent } from '@/lib/cabinet/page/pageHost'
import { isUuid } from '@/lib/core/screens/publicPaths'
import { settings } from '@/lib/core/settings'

/** Whether a member may see the designer page's diagnostics. */
export const canUseCabinetLabDiagnostics = (
  memberUid: string,
  allowed: readonly string[] = settings.cabinetDiagnosticsMembers,
) => isUuid(memberUid) && allowed.includes(memberUid.toLowerCase())

interface LabLogEntry {
  /** Milliseconds since the epoch. */
  t: number
  kind: 'load' | 'http' | 'error' | 'crash' | 'blocked' | 'fps' | 'page' | 'probe'
  text: string
}

/**
 * Sums up the fps messages, including those whose gap is too short for a line. A new page load
 * doesn't reset it, so worstGap covers the whole log.
 */
interface Pacing {
  samples: number
  lastFrames: number
  lastGap: number
  worstGap: number
}

/** What happened in the page, each list oldest first. */
export interface LabLog {
  /** Loads and failures have their own list, so that frequent events can't push them out. */
  pinned: readonly LabLogEntry[]
  other: readonly LabLogEntry[]
  probe?: Fields
  pacing?: Pacing
}

export const EMPTY_LAB_LOG: LabLog = { pinned: [], other: [] }

/**
 * Applies to each list separately, so a merged log can have up to 400 entries.
 */
const MAX_ENTRIES = 200
const PINNED = new Set<LabLogEntry['kind']>(['crash', 'error', 'http', 'blocked', 'load'])
/** Shorter gaps between two frames aren't logged. */
const LONG_GAP_MS = 250

type Line = readonly [kind: LabLogEntry['kind'], text: string]

/**
 * Null means that the event adds no line, though an fps message with a short gap still changes the
 * pacing. A new kind of failure needs a case here, or it falls through to null.
 */
function lineOf(event: LabViewEvent): Line | null {
  switch (event.type) {
    case 'loadStart':
      return ['load', `start ${event.url}`]
    case 'loadEnd':
      return ['load', `end ${event.url}`]
    case 'httpError':
      return ['http', `${event.statusCode} ${event.url}`]
    case 'loadError':
      return ['error', `${event.code} ${event.description} ${event.url}`]
    case 'processTerminated':
      return ['crash', 'iOS content process terminated']
    case 'renderProcessGone':
      return ['crash', `Android render process gone, didCrash=${event.didCrash}`]
    case 'blockedNavigation':
      return ['blocked', event.url]
    case 'message': {
      const { message } = event
      if (message.kind === 'probe') return ['probe', JSON.stringify(message.data)]
      if (message.kind === 'event') {
        return ['page', message.detail ? `${message.name}: ${message.detail}` : message.name]
      }
      const { frames, maxGapMs } = message
      // The limit itself is logged: 250 ms gets a line, 249 ms doesn't.
      return maxGapMs < LONG_GAP_MS ? null : ['fps', `frames=${frames} maxGapMs=${maxGapMs}`]
    }
    default:
      return null
  }
}

/**
 * Entries are appended in call order and cut from the front, so t should not go backwards between
 * calls. Entries of equal time come out with the pinned ones first, because the merge sorts
 * stably.
 */
export function labLogAfter(log: LabLog, event: LabViewEvent, t = Date.now()): LabLog {
  const next = { ...log }
  // Kept apart from the list, so the result still ends the copied text after newer entries have
  // pushed its line out.
  if (event.type === 'message' && event.message.kind === 'probe') next.probe = event.message.data
  if (event.type === 'message' && event.message.kind === 'fps') {
    const { frames: lastFrames, maxGapMs: lastGap } = event.message
    // Without earlier pacing both start at 0. Gaps of 400 and then 120 ms give samples 2, lastGap
    // 120 and worstGap 400.
    const { samples = 0, worstGap = 0 } = log.pacing ?? {}
    next.pacing = {
      samples: samples + 1,
      lastFrames,
      lastGap,
      worstGap: Math.max(worstGap, lastGap),
    }
  }
  const line = lineOf(event)
  if (line) {
    const [kind, text] = line
    const list = PINNED.has(kind) ? 'pinned' : 'other'
    next[list] = [...log[list], { t, kind, text }].slice(-MAX_ENTRIES)
  }
  return next
}

/** All entries, oldest first. */
export const mergedLabLog = ({ pinned, other }: LabLog): LabLogEntry[] =>
  [...pinned, ...other].sort((a, b) => a.t - b.t)

/**
 * The five seconds are the interval at which the script in labProbe.ts posts its frame count; the
 * two must change together.
 */
export const pacingLine = ({ pacing }: LabLog): string =>
  pacing
    ? `last 5s: ${pacing.lastFrames} frames, longest gap ${pacing.lastGap} ms; worst gap ${pacing.worstGap} ms over ${pacing.samples} samples`
    : 'No frame pacing yet'

/** The log as the member copies it. */
export const formatLabLog = (log: LabLog): string =>
  [
    mergedLabLog(log)
      .map(({ t, kind, text }) => `${new Date(t).toISOString()} [${kind}] ${oneLine(text)}`)
      .join('\n'),
    `pacing ${pacingLine(log)}`,
    ...(log.probe ? [`probe ${JSON.stringify(log.probe)}`] : []),
  ].join('\n')
