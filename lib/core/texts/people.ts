import { i18n } from '@/lib/core/texts/i18n'

export interface PersonNames {
  username?: string | null
  display_name?: string | null
}

/** What a member is called; null is an account that is gone. While drawing: `useLiveText`. */
export const personName = (
  profile: PersonNames | null | undefined,
  fallback = i18n.t('common:fallbackUserName'),
): string => profile?.display_name || profile?.username || fallback
