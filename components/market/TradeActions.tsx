import { useTranslation } from 'react-i18next'

import { Button } from '@/components/core/Button'
import { IconButton } from '@/components/core/IconButton'
import { showAlertActions } from '@/lib/core/alerts'
import { shareExternalUrl } from '@/lib/core/screens/shareLinks'

/** A link to share, with the text that goes before it. */
export interface TradeShare {
  text: string
  link: string
}

// Errors are ignored: closing the share sheet may count as one, and can't be told from others.
const openShareSheet = ({ text, link }: TradeShare) =>
  void shareExternalUrl(text, link).catch(() => {})

/** The share button for the bar at the bottom of the member's own offers and wanted posts. */
export function ShareButton({ share }: { share: TradeShare }) {
  const { t } = useTranslation('common')
  return (
    <Button variant="secondary" label={t('action.share')} onPress={() => openShareSheet(share)} />
  )
}

interface TradeActionsProps {
  /** Null for what only some members may see. */
  share?: TradeShare | null
  /** Null for the member's own offers and wanted posts. */
  report?: {
    title: string
    actions: readonly { text: string; onPress: () => void }[]
    /** Called in place of the menu for guests, who have to sign in first. */
    signIn?: () => void
  } | null
}

/** The buttons to share and to report, for the header of anything that is traded. */
export function TradeActions({ share, report }: TradeActionsProps) {
  const { t } = useTranslation('common')
  const openMenu = ({ title, actions }: NonNullable<typeof report>) =>
    showAlertActions(title, undefined, [...actions, { text: t('action.cancel'), style: 'cancel' }])
  return (
    <>
      {share && (
        <IconButton
          icon="share-outline"
          label={t('action.share')}
          onPress={() => openShareSheet(share)}
        />
      )}
      {report && (
        <IconButton
          icon="ellipsis-horizontal"
          label={report.title}
          onPress={() => (report.signIn ? report.signIn() : openMenu(report))}
        />
      )}
    </>
  )
}
