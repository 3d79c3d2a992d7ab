import { createClient } from '@supabase/supabase-js'
import { QueryClient } from '@tanstack/react-query'

const url = process.env.EXPO_PUBLIC_SUPABASE_URL!
const storageKey = (key: string) => `secure:${key}`

export const supabase = createClient(url, process.env.EXPO_PUBLIC_SUPABASE_ANON_KEY!, {
  auth: {
    storage: {
      getItem: async (key) => localStorage.getItem(storageKey(key)),
      setItem: async (key, value) => localStorage.setItem(storageKey(key), value),
      removeItem: async (key) => localStorage.removeItem(storageKey(key)),
    },
    detectSessionInUrl: false,
  },
})

export const queryClient = new QueryClient({ defaultOptions: { queries: { staleTime: 30_000 } } })

export const addressOf = (bucket: string, path: string) =>
  `${url}/storage/v1/object/public/${bucket}/${path}`

/** The parts of a post that a plain card shows. */
export interface Post {
  id: string
  caption: string | null
  profiles: { username: string; display_name: string | null }
  avatar: string
  picture: string
}

type PostRow = Omit<Post, 'avatar' | 'picture'> & {
  profiles: { avatar_url: string }
  post_images: { storage_path: string }[]
}

/** Reads the first page of the feed, with the same requests as the app. */
async function readFeed(): Promise<Post[]> {
  const order = await supabase.rpc('get_discover_random_posts', {
    p_seed: 'x',
    p_limit: 10,
    p_offset: 0,
  })
  const ids = (order.data as { id: string }[]).map(({ id }) => id)
  const { data } = await supabase.rpc('get_feed_posts_by_ids', { p_ids: ids })
  return (data as PostRow[]).map(({ post_images, ...post }) => ({
    ...post,
    avatar: addressOf('avatars', post.profiles.avatar_url),
    picture: addressOf('post-images', post_images[0]?.storage_path ?? ''),
  }))
}

export const feed = { queryKey: ['feed'], queryFn: readFeed }
