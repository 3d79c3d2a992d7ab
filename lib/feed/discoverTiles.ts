import type { CropFractions } from '@/lib/core/images/crop'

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

/** A post in the strip of posts for sale. */
export interface SaleTile {
  id: string
  caption: string | null
  /** Null when the price is told on request. */
  price: number | null
  negotiable: boolean
  thumb?: string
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

interface SalePost {
  id: string
  caption: string | null
  sale_price: number | null
  sale_negotiable: boolean | null
  is_nsfw: boolean | null
  post_images: readonly Pick<TileImage, 'storage_path' | 'sort_order'>[] | null
}

function firstImage<Image extends Pick<TileImage, 'sort_order'>>(
  images: readonly Image[] | null,
): Image | undefined {
  return [...(images ?? [])].sort((a, b) => (a.sort_order ?? 0) - (b.sort_order ?? 0))[0]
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

export function saleTile(post: SalePost): SaleTile {
  const cover = firstImage(post.post_images)
  return {
    id: post.id,
    caption: post.caption,
    price: post.sale_price ?? null,
    negotiable: !!post.sale_negotiable,
    ...(cover && { thumb: cover.storage_path }),
    is_nsfw: !!post.is_nsfw,
  }
}

export const guestPostTiles = (posts: readonly GridPost[]) => posts.map(postTile)
export const guestSaleTiles = (posts: readonly SalePost[]) => posts.map(saleTile)
