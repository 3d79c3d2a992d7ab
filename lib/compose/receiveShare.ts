import { randomUUID } from 'expo-crypto'
import { File, Paths } from 'expo-file-system'
import * as Sharing from 'expo-sharing'

import { planIncomingShare, type SharedItem } from '@/lib/compose/incomingShare'
import { queueShareHandoff, type ShareHandoffValue } from '@/lib/compose/shareHandoff'
import { isValidSize, measureImage } from '@/lib/core/images/imageUpload'
import { deleteOldPhotoFiles } from '@/lib/core/images/oldPhotoFiles'
import { reportBackgroundFailure } from '@/lib/core/texts/errors'
import { withTimeout } from '@/lib/core/withTimeout'
import { CAPTION_MAX } from '@/lib/post/postLabels'
import { MAX_IMAGES, MAX_VIDEOS } from '@/lib/post/postMedia'

const MEASURE_TIMEOUT_MS = 8000
const LIMITS = { maxImages: MAX_IMAGES, maxVideos: MAX_VIDEOS, maxTextLength: CAPTION_MAX }

function readItems(): SharedItem[] {
  try {
    const items = Sharing.getSharedPayloads()
    Sharing.clearSharedPayloads()
    return items
  } catch (error) {
    reportBackgroundFailure(error, 'share-incoming read failed')
    return []
  }
}

type SharedPhoto = ShareHandoffValue['images'][number]

/**
 * Copies a shared photo to the app's cache, since the other app may withdraw it at any time. The
 * copy gets a new name: the one that comes with a share could point to any other file.
 */
async function takePhoto(address: string): Promise<SharedPhoto | null> {
  try {
    const original = new File(address)
    const copy = new File(Paths.cache, `shared_${randomUUID()}.jpg`)
    await original.copy(copy)
    // Some apps hand the photo over through a pipe. Expo copies nothing of it, and reports success.
    if (copy.size === 0) copy.write(await original.bytes())
    const size = await withTimeout(measureImage(copy.uri), MEASURE_TIMEOUT_MS, () => null)
    return isValidSize(size) ? { uri: copy.uri, ...size, assetId: address } : null
  } catch {
    return null
  }
}

/** Queues what another app shared for the compose form. Returns false if none of it can be used. */
export async function receiveShare(uid: string): Promise<boolean> {
  deleteOldPhotoFiles()
  let isUsable = false
  // More may be shared while the photos are copied. That doesn't open the screen again.
  for (let items = readItems(); items.length; items = readItems()) {
    const { imageUris, ...plan } = planIncomingShare(items, LIMITS)
    const photos = await Promise.all(imageUris.map(takePhoto))
    const images = photos.filter((photo) => photo !== null)
    if (!images.length && !plan.videos.length && !plan.text) continue
    queueShareHandoff(uid, { ...plan, images, failedImages: photos.length - images.length })
    isUsable = true
  }
  return isUsable
}
