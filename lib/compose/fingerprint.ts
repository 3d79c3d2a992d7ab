import { CryptoDigestAlgorithm, digestStringAsync } from 'expo-crypto'

import type { ComposeFormData } from '@/lib/compose/composeForm'
import { normalizeCrop } from '@/lib/core/images/crop'
import type { PostPhoto } from '@/lib/post/postMedia'

const sha256 = (text: string) => digestStringAsync(CryptoDigestAlgorithm.SHA256, text)

/** Identifies a photo by a hash of the URI that it was picked from; copies keep that identity. */
export const composeImageIdentity = async ({ composeImageId, uri }: PostPhoto): Promise<string> =>
  composeImageId && /^[0-9a-f]{64}$/.test(composeImageId) ? composeImageId : sha256(uri)

/**
 * Returns a hash of what a form would publish. It is stored and compared after restarts: the same
 * content must always give the same hash, so the order of these fields is part of the format.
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
