import type { Queries } from '../../dev/backend/database'

import type { Album } from './album'
import { idOfProduct } from './catalog'
import { idOfMember } from './members'
import { HOUSE_ACCOUNTS, PEOPLE } from './people'
import { randomFrom, type Random } from './random'
import { hoursAgo, idOf, insertRows } from './rows'
import { CHINESE_POSTS } from './texts/chinesePosts'
import { ENGLISH_POSTS } from './texts/englishPosts'
import { JAPANESE_POSTS } from './texts/japanesePosts'
import type { PostText } from './texts/post'
import { TEMPLATES } from './texts/postTemplates'
import { REMARKS } from './texts/remarks'

interface Post extends PostText {
  id: string
  author: string
  /** Hours before the seeding. */
  age: number
}

const EVERYBODY = [...PEOPLE, ...HOUSE_ACCOUNTS]

/**
 * All posts with their ages. A member's first text is the newest post, and the time between posts
 * grows with their age.
 */
export const POSTS: Post[] = Object.entries({
  ...CHINESE_POSTS,
  ...JAPANESE_POSTS,
  ...ENGLISH_POSTS,
}).flatMap(([author, texts]) => {
  const random = randomFrom(`ages of ${author}`)
  const member = EVERYBODY.find(({ name }) => name === author)!
  const span = Math.min(member.memberForDays * 24 - 48, 2600)
  return texts.map((text, i) => ({
    ...text,
    id: idOf('post', `${author} ${i}`),
    author,
    age: skipNight(0.4 + 20 * random() ** 2 + span * ((i + random() * 0.6) / texts.length) ** 1.9),
  }))
})

/** Hardly anybody posts between two and seven in the morning. */
function skipNight(age: number): number {
  const hour = (new Date(Date.now() - age * 3_600_000).getUTCHours() + 8) % 24
  return hour >= 2 && hour < 7 ? age + 5 : age
}

/** Finds a member's post by a part of its text. */
export const postOf = (author: string, words: string): Post =>
  POSTS.find((post) => post.author === author && post.text.includes(words))!

export async function seedPosts(tx: Queries, album: Album): Promise<void> {
  await insertRows(
    tx,
    'public.posts',
    POSTS.map((post) => ({
      id: post.id,
      author_id: idOfMember(post.author),
      caption: post.text,
      post_type: post.type ?? 'photo',
      categories: post.categories ?? [],
      scale: post.scale ?? null,
      is_nsfw: post.isSensitive ?? false,
      profile_only: post.isProfileOnly ?? false,
      for_sale: post.price !== undefined,
      sale_price: post.price ?? null,
      sale_negotiable: post.price === null || (post.price ?? 0) > 1500,
      like_count: 0,
      comment_count: 0,
      sort_index: post.isPinned ? 0 : null,
      status: 'active',
      created_at: hoursAgo(post.age),
      activity_at: hoursAgo(post.age),
      edited_at: post.isEdited ? hoursAgo(post.age * 0.9) : null,
      shuffle: randomFrom(`place of ${post.id}`)(),
    })),
  )
  await insertRows(
    tx,
    'public.post_images',
    POSTS.flatMap((post) =>
      Array.from({ length: post.shots ?? 1 }, (_, shot) => {
        const { path, width, height } = album.add('post-images', post.author, post.photo, shot)
        const [x, y, w, h] = post.crop ?? []
        const crop = post.crop && shot === 0 ? { x, y, w, h } : null
        return { post_id: post.id, storage_path: path, width, height, crop, sort_order: shot }
      }),
    ),
  )
  await insertRows(
    tx,
    'public.post_catalog_tags',
    POSTS.flatMap((post) =>
      (post.items ?? []).map((item, sort_order) => ({
        post_id: post.id,
        catalog_item_id: idOfProduct(item),
        sort_order,
      })),
    ),
  )
  await insertRows(
    tx,
    'public.post_videos',
    POSTS.flatMap((post) =>
      (post.videos ?? []).map((video_id, sort_order) => ({
        post_id: post.id,
        provider: 'youtube',
        video_id,
        external_url: `https://www.youtube.com/watch?v=${video_id}`,
        is_short: false,
        sort_order,
      })),
    ),
  )
  await seedSaleHistory(tx)
  await seedShelves(tx)
  await seedTemplates(tx)
  await seedReactions(tx, album)
}

/** The history of each sale: its first price and, for some, a later change of the price. */
async function seedSaleHistory(tx: Queries) {
  const change = (post: Post, share: number, changes: object) => ({
    id: idOf('sale', `${post.id} ${share}`),
    post_id: post.id,
    editor_id: idOfMember(post.author),
    changes,
    created_at: hoursAgo(post.age * share),
  })
  await insertRows(
    tx,
    'public.post_sale_revisions',
    POSTS.flatMap((post) => {
      if (post.price === undefined) return []
      const { price, earlierPrice } = post
      const first = change(post, 1, {
        for_sale: { before: false, after: true },
        sale_price: { before: null, after: earlierPrice ?? price },
      })
      return earlierPrice
        ? [first, change(post, 0.4, { sale_price: { before: earlierPrice, after: price } })]
        : [first]
    }),
  )
}

async function seedShelves(tx: Queries) {
  const shelves = new Map<string, { owner: string; name: string; posts: Post[] }>()
  for (const post of POSTS) {
    if (!post.shelf) continue
    const id = idOf('shelf', `${post.author} ${post.shelf}`)
    const shelf = shelves.get(id) ?? { owner: post.author, name: post.shelf, posts: [] }
    shelf.posts.push(post)
    shelves.set(id, shelf)
  }
  await insertRows(
    tx,
    'public.post_shelves',
    [...shelves].map(([id, { owner, name }], sort_order) => ({
      id,
      owner_id: idOfMember(owner),
      name,
      sort_order,
      created_at: hoursAgo(900),
    })),
  )
  await insertRows(
    tx,
    'public.post_shelf_items',
    [...shelves].flatMap(([shelf_id, { posts }]) =>
      posts.map(({ id }) => ({ shelf_id, post_id: id })),
    ),
  )
}

async function seedTemplates(tx: Queries) {
  await insertRows(
    tx,
    'public.post_templates',
    TEMPLATES.map(({ shelf, ...template }, sort_order) => ({
      id: idOf('template', sort_order),
      owner_id: idOfMember('mika'),
      ...template,
      shelf_ids: [idOf('shelf', `mika ${shelf}`)],
      sort_order,
      created_at: hoursAgo(700 - sort_order),
    })),
  )
}

async function seedReactions(tx: Queries, album: Album) {
  const likes: object[] = []
  const saves: object[] = []
  const comments: Comment[] = []
  for (const post of POSTS) {
    if (post.isProfileOnly) continue
    const random = randomFrom(`reactions to ${post.id}`)
    const others = PEOPLE.filter(({ name }) => name !== post.author)
    const appeal = post.isPinned ? 0.97 : random.between(0.25, 0.95)
    // Recent posts have fewer likes, because not everybody has seen them yet.
    const seen = Math.min(1, 0.15 + post.age / 30)
    for (const { name } of random.some(others, Math.round(others.length * appeal * seen))) {
      const row = { post_id: post.id, user_id: idOfMember(name) }
      likes.push({ ...row, created_at: hoursAgo(reactionAge(post.age, random)) })
      if (random() < 0.22)
        saves.push({ ...row, created_at: hoursAgo(reactionAge(post.age, random)) })
    }
    comments.push(...commentsOn(post, random, album))
  }
  await insertRows(tx, 'public.post_likes', likes as Record<string, unknown>[])
  await insertRows(tx, 'public.saved_posts', saves as Record<string, unknown>[])
  await insertRows(tx, 'public.comments', comments as unknown as Record<string, unknown>[])
  await seedCommentLikes(tx, comments)
  await tx.query(
    `update public.posts p set activity_at = greatest(p.created_at, (
       select max(created_at) from public.comments where post_id = p.id
     ))`,
  )
}

interface Comment {
  id: string
  post_id: string
  author_id: string
  body: string
  image_path: string | null
  image_w: number | null
  image_h: number | null
  parent_id: string | null
  like_count: number
  status: string
  created_at: string
  edited_at: string | null
}

/** The age of a reaction, in hours. Most reactions come soon after the post. */
const reactionAge = (age: number, random: Random): number => {
  const delay = Math.min(age * 0.98, 60) * random() ** 2
  return Math.max(age - delay, 0.02)
}

function commentsOn(post: Post, random: Random, album: Album): Comment[] {
  const talk = [...(post.talk ?? [])]
  const quiet = PEOPLE.filter(
    ({ name }) => name !== post.author && !talk.some(([who]) => who === name),
  )
  for (const { name, language } of random.some(quiet, random.whole(0, talk.length ? 1 : 3))) {
    const remarks = REMARKS[language]
    const fitting = [...remarks.any!, ...(remarks[post.photo.split('-')[0]!] ?? [])]
    const unused = fitting.filter((text) => !talk.some(([, said]) => said === text))
    talk.push([name, random.pick(unused)])
  }
  let root: string | null = null
  const step = Math.min(post.age * 0.9, 30) / (talk.length + 1)
  return talk.map(([who, body, kind, { photo, isEdited } = {}], i) => {
    const id = idOf('comment', `${post.id} ${i}`)
    if (kind !== 'answer') root = id
    const image = photo ? album.add('comment-images', who, photo) : undefined
    const created_at = hoursAgo(post.age - step * (i + random.between(0.3, 1)))
    return {
      id,
      post_id: post.id,
      author_id: idOfMember(who),
      body,
      image_path: image?.path ?? null,
      image_w: image?.width ?? null,
      image_h: image?.height ?? null,
      parent_id: kind === 'answer' ? root : null,
      like_count: 0,
      status: 'active',
      created_at,
      edited_at: isEdited ? created_at : null,
    }
  })
}

async function seedCommentLikes(tx: Queries, comments: Comment[]) {
  const random = randomFrom('comment likes')
  await insertRows(
    tx,
    'public.comment_likes',
    comments.flatMap(({ id, author_id }) =>
      random
        .some(PEOPLE, Math.floor(6 * random() ** 2.5))
        .map(({ name }) => ({ comment_id: id, user_id: idOfMember(name) }))
        .filter(({ user_id }) => user_id !== author_id),
    ),
  )
}
