import { useTranslation } from 'react-i18next'

import { Button } from '@/components/core/Button'
import { EmptyState } from '@/components/core/EmptyState'

const EMOJI = { failed: '⚠️', locked: '🔒', forbidden: '🚫' } as const

export interface Notice {
  /** It couldn't be read, it asks for more than the reader has, or it isn't theirs. */
  kind: keyof typeof EMOJI
  title: string
  hint?: string
  /** Reads again. */
  retry?: () => unknown
  /** It is being read again. */
  isRetrying?: boolean
}

/** What stands in place of a page or a list that can't be shown. */
export function PageNotice({ kind, title, hint, retry, isRetrying }: Notice) {
  const { t } = useTranslation()
  return (
    <EmptyState
      emoji={EMOJI[kind]}
      title={title}
      hint={hint}
      action={
        retry && (
          <Button
            variant="secondary"
            label={t('action.retry')}
            loading={isRetrying}
            onPress={() => void retry()}
          />
        )
      }
    />
  )
}
