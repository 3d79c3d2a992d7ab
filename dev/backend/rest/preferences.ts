/*
 * Reads the header `Prefer` into an object and writes the header that confirms what was followed.
 * `CHOICES` drives both the check at run time and the TypeScript type, so a new value has to be
 * added only there. `timezone` and `max-affected` have open values and are checked by code.
 */
import { restError } from './errors'

const CHOICES = {
  resolution: ['merge-duplicates', 'ignore-duplicates'],
  missing: ['default', 'null'],
  return: ['representation', 'headers-only', 'minimal'],
  count: ['exact', 'planned', 'estimated'],
  tx: ['commit', 'rollback'],
  handling: ['strict', 'lenient'],
} as const

type Choices = { -readonly [name in keyof typeof CHOICES]?: (typeof CHOICES)[name][number] }

/** What the header `Prefer` asks for. */
export interface Preferences extends Choices {
  timezone?: string
  'max-affected'?: string
}

/**
 * The order in which the response lists preferences, whatever their order in the request.
 */
const ORDER = [
  'resolution',
  'missing',
  'return',
  'count',
  'tx',
  'handling',
  'timezone',
  'max-affected',
] as const

const isTimezone = (name: string): boolean => {
  try {
    // The constructor throws for a time zone it does not know, which makes it the check.
    new Intl.DateTimeFormat('en', { timeZone: name })
    return true
  } catch {
    return false
  }
}

const allowed = (name: keyof Choices): readonly string[] => CHOICES[name]

function isKnown(name: string, value: string): boolean {
  if (name === 'timezone') return isTimezone(value)
  if (name === 'max-affected') return /^\d+$/.test(value)
  // `hasOwn` keeps inherited names such as `toString` from being looked up as preferences.
  return Object.hasOwn(CHOICES, name) && allowed(name as keyof Choices).includes(value)
}

export function parsePreferences(header: string | null): Preferences {
  const preferences: Record<string, string> = {}
  const unknown: string[] = []
  for (const token of (header ?? '').split(',').map((text) => text.trim())) {
    if (!token) continue
    const [name = '', value = ''] = token.split('=').map((text) => text.trim())
    // The first valid value wins: `count=exact, count=planned` gives `exact`. An invalid one does
    // not block a later valid one.
    if (!isKnown(name, value)) unknown.push(token)
    else preferences[name] ??= value
  }
  // Has to wait for the end of the loop, because `handling` may come after the unknown preference.
  if (preferences.handling === 'strict' && unknown.length > 0) {
    throw restError(400, 'PGRST122', 'Invalid preferences given with handling=strict', {
      details: `Invalid preferences: ${unknown.join(', ')}`,
    })
  }
  // Code that finds `max-affected` later can thus rely on strict handling.
  if (preferences.handling !== 'strict') delete preferences['max-affected']
  return preferences
}

/** The header that tells which preferences were followed. */
export function appliedPreferences(
  preferences: Preferences,
  names: (keyof Preferences)[],
): Record<string, string> {
  const applied = ORDER.filter((name) => names.includes(name) && preferences[name] !== undefined)
  if (applied.length === 0) return {}
  return { 'Preference-Applied': applied.map((name) => `${name}=${preferences[name]}`).join(', ') }
}
