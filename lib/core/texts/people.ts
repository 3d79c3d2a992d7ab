import { i18n } from '@/lib/core/texts/i18n'

export interface PersonNames {
  username?: string | null
  display_name?: string | null
}

/**
 * Returns a member's name. The profile of a deleted account is null. In a render, call this through
 * `useLiveText`.
 */
export const personName = (
  profile: PersonNames | null | undefined,
  fallback = i18n.t('common:fallbackUserName'),
): string => profile?.display_name || profile?.username || fallback
