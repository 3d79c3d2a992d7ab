import { useEffect, useRef } from 'react'

import { useLatestRef } from '@/lib/core/latestRef'
import { i18n } from '@/lib/core/texts/i18n'
import { toast } from '@/lib/core/toast'

const announce = (count: number) => toast(i18n.t('compose:skippedDup', { count }), 'info')

/** Tells how many repeated photos were left out, once no crop dialog is in the way. */
export function useSkippedDupToast(cropsPending: boolean) {
  const deferred = useRef(0)
  const pendingNow = useLatestRef(cropsPending)

  useEffect(() => {
    if (cropsPending || deferred.current === 0) return
    announce(deferred.current)
    deferred.current = 0
  }, [cropsPending])

  /** Pass `defer` if crops are about to start. */
  return (count: number, defer = false) => {
    if (count <= 0) return
    if (defer || pendingNow.current) deferred.current += count
    else announce(count)
  }
}
