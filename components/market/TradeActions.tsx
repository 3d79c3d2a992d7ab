import { useTranslation } from 'react-i18next'

import { IconButton } from '@/components/core/IconButton'
import { showAlertActions } from '@/lib/core/alerts'
import { shareExternalUrl } from '@/lib/core/shareLinks'

interface TradeActionsProps {
  /** What is sent with the link; none where only some may see it. */
  share?: { text: string; link: string } | null
  /** Not for who offers it. */
  report?: {
    title: string
    actions: readonly { text: string; onPress: () => void }[]
    /** In place of the actions, for who must sign in first. */
    signIn?: () => void
  } | null
}

/** For the header of anything that is traded. */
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
          // Who closes the share sheet needs no message, and nothing else can be told from it.
          onPress={() => void shareExternalUrl(share.text, share.link).catch(() => {})}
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
