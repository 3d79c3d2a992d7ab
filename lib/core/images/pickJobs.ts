import { useRef, useState } from 'react'

import { useIsMounted } from '@/lib/core/isMounted'
import { i18n } from '@/lib/core/texts/i18n'
import { toast } from '@/lib/core/toast'

type PickJob = (isShown: () => boolean) => Promise<void>

/** Handles a form's picks one after another; forms do not submit while `picking`. */
export function usePickJobs() {
  const [picking, setPicking] = useState(false)
  const pending = useRef(0)
  const chain = useRef(Promise.resolve())
  const isShown = useIsMounted()

  const runNext = async (job: PickJob) => {
    try {
      if (isShown()) await job(isShown)
    } catch (error) {
      console.warn('[pickJobs] job failed', error)
      if (isShown()) toast(i18n.t('compose:picking.addFailed'), 'error')
    }
    pending.current -= 1
    if (pending.current === 0) setPicking(false)
  }

  return {
    picking,
    isIdle: () => pending.current === 0,
    run(job: PickJob) {
      pending.current += 1
      setPicking(true)
      chain.current = chain.current.then(() => runNext(job))
    },
  }
}
