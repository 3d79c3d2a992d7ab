import { i18n } from '@/lib/core/texts/i18n'

/** A listing, a group order or a wanted post. */
type Moderated = { moderated_at?: string | null } | null | undefined

/** Whether an administrator took it down. */
export const isModerated = (row: Moderated): boolean => !!row?.moderated_at

/** False if it was taken down: its owner can't edit it, change its status or open it again. */
export const canSelfRestore = (row: Moderated): boolean => !isModerated(row)

/** What owners read on something that was taken down. Components call it through `useLiveText`. */
export const moderatedNotice = (): string => i18n.t('market:moderation.notice')
