import {
  dropDuplicateImagesLatest,
  dropDuplicateImagesSync,
  type ComparableImage,
  type DedupResult,
  type ImageHasher,
} from '@/lib/core/images/imageDedup'
import { usePickJobs } from '@/lib/core/images/pickJobs'
import { i18n } from '@/lib/core/texts/i18n'
import { toast } from '@/lib/core/toast'

/** Handles a form's picked images in order, and drops those that it already has. */
export function usePickDedupe(hasher?: ImageHasher) {
  const { run, isIdle, picking } = usePickJobs()

  /** Calls `onResult` at once if no file must be read and no earlier pick is pending. */
  function pickDedupe<Picked extends ComparableImage>(
    picked: readonly Picked[],
    getCurrent: () => readonly ComparableImage[],
    onResult: (result: DedupResult<Picked>) => void,
  ) {
    const quick = isIdle() ? dropDuplicateImagesSync(getCurrent(), picked) : null
    if (quick) return onResult(quick)
    run(async (isShown) => {
      const result = await dropDuplicateImagesLatest(getCurrent, picked, hasher).catch(
        (error: unknown) => {
          console.warn('[pickDedupe] dedupe failed, keeping all', error)
          return { fresh: [...picked], skipped: 0 }
        },
      )
      if (isShown()) onResult(result)
    })
  }

  return {
    pickDedupe,
    picking,
    /** Forms call this before they submit, and stop if it returns true. */
    blockIfPicking(isPickerOpen = false) {
      if (isIdle() && !isPickerOpen) return false
      toast(i18n.t('compose:picking.processing'), 'info')
      return true
    },
  }
}
