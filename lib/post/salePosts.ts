import { fetchPublicWebPosts } from '@/lib/core/backend/publicReads'
import { anyColumnContains } from '@/lib/core/backend/searchPattern'
import { supabase } from '@/lib/core/backend/supabase'
import { firstImage } from '@/lib/core/images/imageAddresses'
import { uniqueById } from '@/lib/core/lists/uniqueById'
import type { PostRecord } from '@/lib/post/postRecords'

/** Which posts for sale are looked for; an empty term finds all. */
export interface SaleFilter {
  searchTerm: string
  cat: string | null
  scale: string | null
}

/** A post for sale as a small card. */
export interface SaleTile {
  id: string
  caption: string | null
  /** Null if there is no fixed price. */
  price: number | null
  negotiable: boolean
  /** The first picture's path in the bucket `post-images`. */
  thumb?: string
  is_nsfw: boolean
}

const SALE_POSTS = 20
/** What `saleTile` needs of a post. */
export const SALE_SELECT =
  'id, caption, sale_price, sale_negotiable, is_nsfw, post_images(storage_path, sort_order)' as const
const TAGGED_SALE_SELECT =
  `${SALE_SELECT}, post_catalog_tags!inner(catalog_items!inner(name))` as const

type SalePost = Pick<
  PostRecord,
  'id' | 'caption' | 'sale_price' | 'sale_negotiable' | 'is_nsfw'
> & { post_images: readonly { storage_path: string; sort_order: number }[] }

export function saleTile(post: SalePost): SaleTile {
  const cover = firstImage(post.post_images)
  return {
    id: post.id,
    caption: post.caption,
    price: post.sale_price,
    negotiable: post.sale_negotiable,
    ...(cover && { thumb: cover.storage_path }),
    is_nsfw: post.is_nsfw,
  }
}

/** The newest posts for sale; a search also finds those tagged with a matching catalog item. */
export async function fetchMemberSalePosts(
  { searchTerm, cat, scale }: SaleFilter,
  signal: AbortSignal,
): Promise<SaleTile[]> {
  const filter = {
    status: 'active',
    for_sale: true,
    ...(scale && { scale }),
  }
  let byCaption = supabase.from('posts').select(SALE_SELECT).match(filter)
  let byTag = supabase
    .from('posts')
    .select(TAGGED_SALE_SELECT)
    .match(filter)
    .or(anyColumnContains(['search_text'], searchTerm), {
      referencedTable: 'post_catalog_tags.catalog_items',
    })
  if (cat) {
    byCaption = byCaption.contains('categories', [cat])
    byTag = byTag.contains('categories', [cat])
  }
  if (searchTerm) byCaption = byCaption.or(anyColumnContains(['caption'], searchTerm))

  const newest = { ascending: false }
  const [captioned, tagged] = await Promise.all([
    byCaption.order('created_at', newest).limit(SALE_POSTS).abortSignal(signal).throwOnError(),
    searchTerm ? byTag.order('created_at', newest).limit(SALE_POSTS).abortSignal(signal) : null,
  ])
  // If the tagged posts can't be read, those found by their caption are still shown.
  return uniqueById([...captioned.data, ...(tagged?.data ?? [])]).map(saleTile)
}

export async function fetchGuestSalePosts({
  searchTerm,
  cat,
  scale,
}: SaleFilter): Promise<SaleTile[]> {
  const page = await fetchPublicWebPosts<PostRecord>({
    saleOnly: true,
    search: searchTerm,
    category: cat,
    scale,
  })
  return page.items.map(saleTile)
}
