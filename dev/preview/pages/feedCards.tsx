import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { FlatList, View } from 'react-native'

import { FullscreenImageViewer } from '@/components/core/media/FullscreenImageViewer'
import { FeedCard } from '@/components/feed/FeedCard'
import { LookSwitches } from '@/dev/kit/LookSwitches'
import { PLAIN_POST } from '@/dev/testing/plainPost'
import { supabase } from '@/lib/core/backend/supabase'
import { carouselMedia } from '@/lib/core/media/carouselMedia'
import { useContentWidth, useDesktopColumn } from '@/lib/core/screens/wideWindow'
import { toast } from '@/lib/core/toast'
import type { PostImageRecord, PostRecord } from '@/lib/post/postRecords'

const READER = 'reader'

const BASE: PostRecord = {
  ...PLAIN_POST,
  author_id: 'mika',
  profiles: { username: 'mika_shelf', display_name: '美香的展示櫃', avatar_url: null },
}

const video = (provider: string, video_id: string, is_short: boolean) => ({
  provider,
  video_id,
  is_short,
  sort_order: 9,
})

/** One post for each state of a card, with pictures of the demo community. */
function samplePosts(pictures: PostImageRecord[]): PostRecord[] {
  const [first, second, third] = pictures
  if (!first || !second || !third) return []
  const shaped = (image: PostImageRecord, ratio: number): PostImageRecord => {
    const own = (image.width ?? 1) / (image.height ?? 1)
    const crop =
      ratio < own
        ? { x: (1 - ratio / own) / 2, y: 0, w: ratio / own, h: 1 }
        : { x: 0, y: (1 - own / ratio) / 2, w: 1, h: own / ratio }
    return { ...image, crop }
  }
  const posts: Partial<PostRecord>[] = [
    {
      caption: '窗邊的晨光剛好。感謝 @yuki_figs 借的場景！',
      categories: ['nendoroid', 'shf'],
      scale: '6吋',
      hashtags: ['晨光', '窗邊攝影'],
      like_count: 128,
      comment_count: 14,
      liked_by_me: true,
      post_images: [first],
      post_catalog_tags: [
        {
          catalog_items: {
            id: '1',
            name: 'Knight',
            brand: 'Atelier',
            scale: '1/12',
            series: 'Silver Order',
            category: 'nendoroid',
          },
        },
      ],
    },
    {
      caption:
        '花了三個週末，終於把整個機庫場景做完了。地板是軟木墊刷漆，燈光用三條可調色溫的燈帶，後面的管線全部是吸管和電線。\n\n最難的是比例：樓梯一階要剛好十二分之一，欄杆也是。\n下一篇會分享製作過程和材料清單，有問題歡迎留言。',
      categories: ['metal_build'],
      edited_at: '2026-01-02T00:00:00Z',
      like_count: 3,
      saved_by_me: true,
      post_images: [second, first, third],
    },
    { caption: 'Tall.', post_images: [shaped(first, 0.8)], scale: '6吋' },
    { caption: 'Wide.', post_images: [shaped(second, 1.91)], for_sale: true, sale_price: 12800 },
    { caption: 'Sensitive.', is_nsfw: true, post_images: [third, first] },
    {
      author_id: READER,
      caption: 'My own, for sale.',
      for_sale: true,
      sale_negotiable: true,
      post_images: [third],
    },
    { author_id: READER, caption: 'My own, kept.', post_images: [shaped(third, 1)] },
    { caption: 'A video.', post_videos: [video('youtube', 'aqz-KE-bpKQ', false)] },
    {
      caption: 'A short behind a picture.',
      post_images: [first],
      post_videos: [video('youtube', 'aqz-KE-bpKQ', true)],
    },
    { caption: 'A reel.', post_videos: [video('instagram', 'C0aBcDeFgHi', true)] },
    { caption: '只有文字，作者已刪除帳號。', profiles: undefined },
    {
      caption: `${'Unbroken'.repeat(12)} https://shelf.example/${'path/'.repeat(20)}`,
      profiles: {
        username: 'twenty_letters_long_',
        display_name: 'Maximiliane von Hohenstein-Waldburg und ihre kleinen Ritter',
        avatar_url: null,
      },
      author_id: READER,
      categories: ['gijoe', 'metal_build', 'shf', 'figma', 'mafex', 'nendoroid'],
      hashtags: ['averyveryverylonghashtagthatnobodyreadstotheendbutsomebodywrote', '夜景'],
      scale: '1/12',
      like_count: 128345,
      comment_count: 20412,
      for_sale: true,
      sale_price: 1234567890,
      sale_negotiable: true,
      edited_at: '2026-01-02T00:00:00Z',
      post_images: [second],
    },
  ]
  return posts.map((post, index) => ({ ...BASE, ...post, id: String(index) }))
}

async function fetchPictures(): Promise<PostImageRecord[]> {
  const { data } = await supabase
    .from('post_images')
    .select('storage_path, width, height, sort_order')
    .order('storage_path')
    .limit(3)
    .throwOnError()
  return data.map((image) => ({ ...image, crop: null }))
}

const say = (what: string) => (detail: unknown) =>
  toast(`${what}: ${typeof detail === 'object' ? '' : String(detail)}`, 'info')
const callbacks = {
  onOpenDetail: say('post'),
  onOpenComment: say('comment'),
  onOpenPostMenu: say('menu'),
  onOpenAuthor: say('author'),
  onShowLikers: say('likers'),
  onOpenSaleModal: say('sale'),
  onShare: say('share'),
  onOpenCategory: say('category'),
  onOpenScale: say('scale'),
  onOpenTag: say('tag'),
  onDismissCategoryHint: () => toast('hint closed', 'info'),
}

type Marks = Record<string, { liked_by_me?: boolean; saved_by_me?: boolean }>

/** The post card in every state. */
export default function FeedCardsPage() {
  const pictures = useQuery({ queryKey: ['preview-pictures'], queryFn: fetchPictures })
  const [marks, setMarks] = useState<Marks>({})
  const [viewed, setViewed] = useState<{ post: PostRecord; index: number } | null>(null)
  const width = useContentWidth()
  const column = useDesktopColumn()

  const mark = (id: string, change: Marks[string]) =>
    setMarks((all) => ({ ...all, [id]: { ...all[id], ...change } }))
  const posts = samplePosts(pictures.data ?? []).map((post) => ({ ...post, ...marks[post.id] }))
  return (
    <View className="flex-1 bg-paper">
      <FlatList
        data={posts}
        keyExtractor={(post) => post.id}
        ListHeaderComponent={Switches}
        contentContainerStyle={[{ gap: 8 }, column]}
        renderItem={({ item }) => (
          <FeedCard
            {...callbacks}
            item={item}
            uid={READER}
            cardW={width}
            likePending={false}
            onPressImage={(post, index) => setViewed({ post, index })}
            onLike={(id, liked) => mark(id, { liked_by_me: !liked })}
            onSave={(id, saved) => mark(id, { saved_by_me: !saved })}
            showCategoryHint={item.id === '0'}
          />
        )}
      />
      <FullscreenImageViewer
        images={viewed ? carouselMedia(viewed.post.post_images, viewed.post.post_videos) : []}
        initialIndex={viewed?.index ?? null}
        onClose={() => setViewed(null)}
        caption={viewed?.post.caption}
      />
    </View>
  )
}

function Switches() {
  return (
    <View className="p-4">
      <LookSwitches />
    </View>
  )
}
