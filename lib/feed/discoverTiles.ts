import type { CropFractions } from '@/lib/core/images/crop'
import { firstImage } from '@/lib/core/images/imageAddresses'

/** A post in the grid. */
export interface PostTile {
  id: string
  /** The first picture's path in the bucket `post-images`. */
  thumb: string | null
  crop: CropFractions | null
  width: number | null
  height: number | null
  /** There are more pictures than the first. */
  multi: boolean
  is_nsfw: boolean
}

interface TileImage {
  storage_path: string
  width: number | null
  height: number | null
  crop: unknown
  sort_order: number | null
}

interface GridPost {
  id: string
  is_nsfw: boolean | null
  post_images: readonly TileImage[] | null
}

export function postTile(post: GridPost): PostTile {
  const cover = firstImage(post.post_images)
  return {
    id: post.id,
    thumb: cover?.storage_path ?? null,
    crop: (cover?.crop as CropFractions | null | undefined) ?? null,
    width: cover?.width ?? null,
    height: cover?.height ?? null,
    multi: (post.post_images?.length ?? 0) > 1,
    is_nsfw: !!post.is_nsfw,
  }
}

export const guestPostTiles = (posts: readonly GridPost[]) => posts.map(postTile)
