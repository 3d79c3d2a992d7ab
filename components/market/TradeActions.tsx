import { useTranslation } from 'react-i18next'

import { Button } from '@/components/core/Button'
import { IconButton } from '@/components/core/IconButton'
import { showAlertActions } from '@/lib/core/alerts'
import { shareExternalUrl } from '@/lib/core/screens/shareLinks'

/** A link, and what is sent with it. */
export interface TradeShare {
  text: string
  link: string
}

// Who closes the share sheet needs no message, and nothing else can be told from it.
const openShareSheet = ({ text, link }: TradeShare) =>
  void shareExternalUrl(text, link).catch(() => {})

/** In the bar of what the member offers or looks for. */
export function ShareButton({ share }: { share: TradeShare }) {
  const { t } = useTranslation('common')
  return (
    <Button variant="secondary" label={t('action.share')} onPress={() => openShareSheet(share)} />
  )
}

interface TradeActionsProps {
  /** None where only some may see it. */
  share?: TradeShare | null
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
