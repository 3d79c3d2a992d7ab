import { CryptoDigestAlgorithm, digestStringAsync } from 'expo-crypto'

import type { ComposeFormData } from '@/lib/compose/composeForm'
import { normalizeCrop } from '@/lib/core/images/crop'
import type { PostPhoto } from '@/lib/post/postMedia'

const sha256 = (text: string) => digestStringAsync(CryptoDigestAlgorithm.SHA256, text)

/** What tells a photo from others: the address it was picked under, also after it was copied. */
export const composeImageIdentity = async ({ composeImageId, uri }: PostPhoto): Promise<string> =>
  composeImageId && /^[0-9a-f]{64}$/.test(composeImageId) ? composeImageId : sha256(uri)

/**
 * Names what a form would publish. Fingerprints are stored and compared after restarts: the same
 * content must always give the same one, so the order of these fields is part of the format.
 */
export async function composePublishFingerprint(
  form: ComposeFormData,
  categories: readonly string[] = form.cats,
): Promise<string> {
  const identities = await Promise.all(form.imgs.map(composeImageIdentity))
  const price = form.salePrice.trim() ? Math.round(Number(form.salePrice)) : null
  return sha256(
    JSON.stringify({
      version: 1,
      caption: form.caption.trim() || null,
      images: form.imgs.map(({ width, height, crop }, index) => ({
        identity: identities[index],
        width,
        height,
        crop: normalizeCrop(crop),
      })),
      videos: form.vids.map(({ video_id, url, is_short }) => ({
        id: video_id,
        url,
        short: is_short,
      })),
      tags: form.tags.map(({ id }) => id),
      categories,
      scale: form.scale,
      nsfw: form.nsfw,
      profileOnly: form.profileOnly,
      sale: form.saleOn ? { price, negotiable: form.saleNeg } : null,
      shelves: [...form.shelfSel].sort(),
      source: form.collectionSource && {
        ownerId: form.collectionSource.ownerId,
        id: form.collectionSource.collectionId,
      },
    }),
  )
}
