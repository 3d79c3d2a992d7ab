import type { ViewToken } from '@shopify/flash-list'
import { Image } from 'expo-image'

import { publicUrl } from '@/lib/core/images/imageAddresses'
import { useLatestRef } from '@/lib/core/latestRef'
import type { PostRecord } from '@/lib/post/postRecords'

const CARDS_AHEAD = 4

/** Makes the function that fetches the first pictures of the cards that come after those in view. */
export function usePicturesAhead(posts: readonly PostRecord[]) {
  const listed = useLatestRef(posts)
  return (inView: readonly ViewToken<PostRecord>[]) => {
    const next = (inView.at(-1)?.index ?? -1) + 1
    const pictures = listed.current
      .slice(next, next + CARDS_AHEAD)
      .flatMap(({ post_images: [first] }) => first?.storage_path ?? [])
      .map((path) => publicUrl('post-images', path))
    // Only to the disk: a picture is decoded once, at the size at which its card shows it.
    if (pictures.length) void Image.prefetch(pictures, 'disk')
  }
}
