import { isRefusedByRowRule } from '@/lib/core/backend/refusals'
import { cropForSave } from '@/lib/core/images/crop'
import type { UploadedImageRecord } from '@/lib/core/images/imageUpload'
import type { LinkedVideo } from '@/lib/core/media/postVideos'
import { useSessionStore } from '@/lib/core/session/session'
import { rawErrorMessage, userMessageWithRule } from '@/lib/core/texts/errors'
import { i18n } from '@/lib/core/texts/i18n'
import type { PostPhoto } from '@/lib/post/postMedia'

/** Patterns for the backend's error messages, and the text for each. The first match counts. */
const REFUSALS = [
  [/invalid crop|post_images_crop_chk/i, 'invalidCrop'],
  [/image width\/height must be|post_images_dims_chk/i, 'badDims'],
  [/at least one image required/i, 'noImage'],
  [/at most 9 images allowed/i, 'tooManyImages'],
  [/at most 6 tags allowed|單篇貼文標記已達上限/i, 'tooManyTags'],
  [/at most 3 videos allowed/i, 'tooManyVideos'],
  [/POST_VIDEO_CLIENT_UPGRADE_REQUIRED/, 'videoClientUpgrade'],
  [/invalid video/i, 'invalidVideo'],
  [/image path must be under|post_images_storage_path_canonical/i, 'badImagePath'],
  [/posts_caption_check/i, 'captionTooLong'],
  [/post_catalog_tags[^]*foreign key|foreign key[^]*post_catalog_tags/i, 'tagGone'],
  [/已被停權|帳號已停權/, 'banned'],
  [/這則貼文已被下架/, 'takenDown'],
  [/not your post or not found/i, 'notFound'],
  [/參賽作品已截稿鎖定|contest_media_guard/, 'contestLocked'],
  [/CONTEST_WITHDRAW_ACK_REQUIRED|正在活動參賽中，變更前需要確認撤賽/, 'contestWithdrawAck'],
  [/CONTEST_IMAGE_ACK_REQUIRED|會停止該場展示，需要先確認/, 'contestImageAck'],
  [/上傳太頻繁/, 'uploadRateLimited'],
  [/太頻繁/, 'rateLimited'],
] as const

/** Whether a suspended member's photo was refused. The storage service doesn't pass on the reason. */
const isSuspendedUpload = (error: unknown) =>
  isRefusedByRowRule(error) && !!useSessionStore.getState().profile?.is_banned

/** Why a post could not be published or saved, and what its author can do about it. */
export function postWriteMessage(
  error: unknown,
  verb: 'publish' | 'save',
  fallback = i18n.t('common:error.tryLater'),
): string {
  const message = rawErrorMessage(error)
  const refusal =
    REFUSALS.find(([words]) => words.test(message))?.[1] ?? (isSuspendedUpload(error) && 'banned')
  if (!refusal) return userMessageWithRule(error, fallback)
  if (refusal === 'banned') {
    return i18n.t(`errors:postWrite.${verb === 'publish' ? 'bannedPublish' : 'bannedSave'}`)
  }
  return i18n.t(`errors:postWrite.${refusal}`, { verb: i18n.t(`errors:postWrite.verb.${verb}`) })
}

/** The photos of a form as arguments for the backend. `uploads` are the new ones, in form order. */
export function postImageArgs(
  photos: readonly PostPhoto[],
  uploads: readonly UploadedImageRecord[],
) {
  const uploaded = uploads.values()
  return photos.map((photo) => {
    const file = photo.stored ? { ...photo.stored, ...sizeOf(photo) } : uploaded.next().value
    if (!file) throw new Error('photo not uploaded')
    return {
      path: file.storage_path,
      width: file.width ?? null,
      height: file.height ?? null,
      crop: cropForSave(photo.crop, photo.stored?.crop),
    }
  })
}

const sizeOf = ({ width, height }: PostPhoto) => ({ width, height })

/** A video from an old draft may lack its provider: then it is a YouTube video. */
export const postVideoArgs = (videos: readonly LinkedVideo[]) =>
  videos.map(({ provider, video_id, url, is_short }) => ({
    provider: provider ?? 'youtube',
    video_id,
    external_url: url,
    is_short,
  }))
