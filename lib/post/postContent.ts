import { hashKey } from '@tanstack/react-query'

import type { UploadedImageRecord } from '@/lib/core/images/imageUpload'
import { linkedVideos, type EditedPost, type PostEditForm } from '@/lib/post/postEdit'
import { storedPhoto } from '@/lib/post/postMedia'
import { postImageArgs, postVideoArgs } from '@/lib/post/postWrite'

/** What a post holds, as a save sends it. */
export type PostContent = ReturnType<typeof contentOfForm>

export const contentOfForm = (
  { media, labels, nsfw, profileOnly }: PostEditForm,
  uploads: readonly UploadedImageRecord[],
) => ({
  p_caption: labels.caption.trim() || null,
  p_categories: labels.submittedCats(),
  p_is_nsfw: nsfw,
  p_profile_only: profileOnly,
  p_images: postImageArgs(media.imgs, uploads),
  p_tag_ids: labels.tags.map((tag) => tag.id),
  p_videos: postVideoArgs(media.submittedVids()),
  p_scale: labels.scale,
})

export const contentOfPost = (post: EditedPost): PostContent => ({
  p_caption: post.caption,
  p_categories: post.categories ?? [],
  p_is_nsfw: post.is_nsfw,
  p_profile_only: post.profile_only,
  p_images: postImageArgs(post.post_images.map(storedPhoto), []),
  p_tag_ids: post.post_catalog_tags.flatMap((tag) => tag.catalog_items?.id ?? []),
  p_videos: postVideoArgs(linkedVideos(post)),
  p_scale: post.scale,
})

const isSame = (one: unknown, other: unknown) => hashKey([one]) === hashKey([other])
export const isSameContent = (one: PostContent, other: PostContent) => isSame(one, other)

/** What the form held when it opened, and then at each save: any of these saves may be stored. */
export type FormHistory = readonly [opened: PostContent, ...sent: PostContent[]]

/** The fields that a form changes, including those that it changes back after a save. */
const changesOf = (own: PostContent, history: FormHistory): Partial<PostContent> =>
  Object.fromEntries(
    (Object.keys(own) as (keyof PostContent)[])
      .filter((key) => history.some((content) => !isSame(content[key], own[key])))
      .map((key) => [key, own[key]]),
  )

/** Like `changesOf`, but without the photos, since the photos of two devices are merged. */
export function changesWithoutPhotos(own: PostContent, history: FormHistory): Partial<PostContent> {
  const { p_images: _, ...words } = changesOf(own, history)
  return words
}

/**
 * Merges a form with what is stored now. Fields that the form doesn't change keep their stored
 * value. Photos that were added elsewhere are kept in any case.
 */
export function mergeContent(
  own: PostContent,
  history: FormHistory,
  now: PostContent,
): PostContent {
  const [opened] = history
  const changes = changesOf(own, history)
  if (!changes.p_images) return { ...now, ...changes }

  type Image = PostContent['p_images'][number]
  const versionIn = ({ p_images }: PostContent, { path }: Image) =>
    p_images.find((image) => image.path === path)
  const isGone = (image: Image) => versionIn(opened, image) && !versionIn(now, image)
  const isNews = (image: Image) => !history.some((content) => versionIn(content, image))
  /** Returns the stored version of a photo if it was cropped elsewhere, but not in this form. */
  const latest = (image: Image) => {
    const stored = versionIn(now, image)
    const isOwn = !isSame(image, versionIn(opened, image))
    return !stored || isOwn || history.some((content) => isSame(versionIn(content, image), stored))
      ? image
      : stored
  }
  const kept = own.p_images.filter((image) => !isGone(image)).map(latest)
  return { ...now, ...changes, p_images: [...kept, ...now.p_images.filter(isNews)] }
}
