import { fetchPublicWebPosts } from '@/lib/core/publicReads'
import { supabase } from '@/lib/core/supabase'
import { guestSaleTiles, saleTile, type SaleTile } from '@/lib/feed/discoverTiles'
import type { GridFilter } from '@/lib/feed/discoverModes'
import type { PostRecord } from '@/lib/post/postRecords'
import { uniqueById } from '@/lib/core/lists/uniqueById'

type SaleFilter = Omit<GridFilter, 'sort'>

const SALE_POSTS = 20
const SALE_SELECT =
  'id, caption, sale_price, sale_negotiable, is_nsfw, post_images(storage_path, sort_order)' as const
const TAGGED_SALE_SELECT =
  `${SALE_SELECT}, post_catalog_tags!inner(catalog_items!inner(name))` as const

/** The newest posts for sale; a search also finds those tagged with a matching catalog item. */
export async function fetchMemberSalePosts(
  { searchTerm, cat, scale }: SaleFilter,
  signal: AbortSignal,
): Promise<SaleTile[]> {
  const pattern = `%${searchTerm}%`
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
    .ilike('post_catalog_tags.catalog_items.search_text', pattern)
  if (cat) {
    byCaption = byCaption.contains('categories', [cat])
    byTag = byTag.contains('categories', [cat])
  }
  if (searchTerm) byCaption = byCaption.ilike('caption', pattern)

  const newest = { ascending: false }
  const [captioned, tagged] = await Promise.all([
    byCaption.order('created_at', newest).limit(SALE_POSTS).abortSignal(signal).throwOnError(),
    searchTerm ? byTag.order('created_at', newest).limit(SALE_POSTS).abortSignal(signal) : null,
  ])
  // Without the tagged posts, the strip still shows those found by their caption.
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
  return guestSaleTiles(page.items)
}
