import { own, parseRecord } from '@/lib/cabinet/model/ownKeys'

/** The page's graphics quality, and whether its quality panel is open. */
export interface QualityState {
  level: 'high' | 'medium' | 'low'
  real: 'on' | 'off' | 'unavailable'
  panelOpen: boolean
}

export type CabinetUiMessage =
  | { type: 'init'; diagnostics: boolean }
  | { type: 'open_quality' }
  | ({ type: 'quality_state' } & QualityState)
  | { type: 'panel_closed' }
  | { type: 'open_diagnostics' }

const CHANNEL = 'tandrelix.cabinet.ui'
/** Name of the page's global function that receives the app's messages on this channel. */
export const CABINET_UI_RECEIVER = '__TANDRELIX_CABINET_UI_RECEIVE__'
/** A page that embeds the designer sends this with a message port; the designer replies there. */
export const CABINET_UI_ATTACH = 'tandrelix.cabinet.ui.attach'
export const CABINET_UI_ATTACHED = 'tandrelix.cabinet.ui.attached'

export const UI_MESSAGE_MAX_CHARS = 512
const NONCE = /^[\w-]{16,128}$/

const isFlag = (value: unknown) => typeof value === 'boolean'
const oneOf =
  (...values: string[]) =>
  (value: unknown) =>
    values.includes(value as string)

/** The fields of each message, with what they may hold. */
const FIELDS: Record<CabinetUiMessage['type'], Record<string, (value: unknown) => boolean>> = {
  init: { diagnostics: isFlag },
  open_quality: {},
  quality_state: {
    level: oneOf('high', 'medium', 'low'),
    real: oneOf('on', 'off', 'unavailable'),
    panelOpen: isFlag,
  },
  panel_closed: {},
  open_diagnostics: {},
}

export const encodeCabinetUiMessage = (nonce: string, message: CabinetUiMessage): string =>
  JSON.stringify({ channel: CHANNEL, v: 1, nonce, ...message })

/** Parses a message, which must be compact JSON. Without `expected`, it may have any nonce. */
export function parseCabinetUiMessage(
  text: unknown,
  expected?: string,
): (CabinetUiMessage & { nonce: string }) | null {
  if (typeof text !== 'string' || text.length > UI_MESSAGE_MAX_CHARS) return null
  if (!/^[ -~]+$/.test(text)) return null
  const message = parseRecord(text)
  if (!message || JSON.stringify(message) !== text) return null
  const { channel, v, nonce, type, ...fields } = message
  if (channel !== CHANNEL || v !== 1 || typeof nonce !== 'string' || !NONCE.test(nonce)) return null
  if ((expected !== undefined && nonce !== expected) || !own(FIELDS, type)) return null
  const rules = Object.entries(FIELDS[type])
  const fits =
    Object.keys(fields).length === rules.length && rules.every(([name, fit]) => fit(fields[name]))
  return fits ? ({ nonce, type, ...fields } as CabinetUiMessage & { nonce: string }) : null
}
