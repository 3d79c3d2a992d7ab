import { useState } from 'react'
import { useTranslation } from 'react-i18next'

import { SanctionCard } from '@/components/account/SanctionCard'
import { EmptyState } from '@/components/core/EmptyState'
import { Page } from '@/components/core/Page'
import { appealsAgainst, sanctionsOf, useSanctions } from '@/lib/account/appeals'
import { useLiveText } from '@/lib/core/texts/liveText'

/** The sanctions against the member, each with a form to appeal. */
export function NewAppeal() {
  const { t } = useTranslation('appeal')
  const { uid, abandonments, profile, appeals, isFetching, hasFailed, refetch } = useSanctions()
  const listSanctions = useLiveText(sanctionsOf)
  const [openKey, setOpenKey] = useState<string | null>(null)

  if (uid && !(abandonments && profile && appeals)) {
    const failed = {
      kind: 'failed',
      title: t('loadFailed.title'),
      hint: t(isFetching ? 'loadFailed.retrying' : 'loadFailed.hint'),
      retry: refetch,
      isRetrying: isFetching,
    } as const
    return <Page title={t('title')} state={hasFailed ? failed : 'loading'} />
  }
  const sanctions = abandonments && profile ? listSanctions(abandonments, profile) : []
  return (
    <Page title={t('title')} className="gap-3 p-4">
      {uid && sanctions.length > 0 ? (
        sanctions.map((sanction) => (
          <SanctionCard
            key={sanction.key}
            uid={uid}
            sanction={sanction}
            appeals={appealsAgainst(sanction, appeals ?? [])}
            isOpen={sanction.key === openKey}
            onOpenChange={(open) => setOpenKey(open ? sanction.key : null)}
          />
        ))
      ) : (
        <EmptyState title={t('none.title')} hint={t('none.hint')} />
      )}
    </Page>
  )
}
