import { settings } from '@/lib/core/settings'

/** The account that publishes news; lists mix its posts in by themselves. */
export const NEWS_BOT_UID: string = settings.newsAccountId

export const isNewsPost = (post: { author_id: string }) => post.author_id === NEWS_BOT_UID

export const withoutNewsBot = <Post extends { author_id: string }>(posts: readonly Post[]) =>
  posts.filter((post) => !isNewsPost(post))
