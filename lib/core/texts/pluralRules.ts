type Locales = string | readonly string[]

/** A replacement for `Intl.PluralRules`, which Hermes lacks. Covers only the app's languages. */
export class MiniPluralRules {
  private readonly locale: string
  private readonly type: 'cardinal' | 'ordinal'

  constructor(locales?: Locales, options?: { type?: string }) {
    this.locale = (typeof locales === 'string' ? locales : locales?.[0]) || 'en'
    this.type = options?.type === 'ordinal' ? 'ordinal' : 'cardinal'
  }

  private get hasSingular() {
    return this.type === 'cardinal' && this.locale.toLowerCase().startsWith('en')
  }

  select(n: number): 'one' | 'other' {
    return this.hasSingular && n === 1 ? 'one' : 'other'
  }

  resolvedOptions() {
    return {
      locale: this.locale,
      type: this.type,
      pluralCategories: this.hasSingular ? ['one', 'other'] : ['other'],
    }
  }
}

/** Installs `MiniPluralRules` if the platform has no `Intl.PluralRules`. Returns whether it did. */
export function ensurePluralRules(): boolean {
  if (typeof Intl === 'undefined' || 'PluralRules' in Intl) return false
  Object.defineProperty(Intl, 'PluralRules', {
    value: MiniPluralRules,
    configurable: true,
    writable: true,
  })
  return true
}
