import { useState } from 'react'
import { Alert } from 'react-native'

import type { PickedImage } from '@/lib/core/images/albumPicker'
import {
  allowOriginal,
  isDecided,
  lockRatioFor,
  type CropDecision,
  type CropFractions,
} from '@/lib/core/images/crop'
import { useCropQueue } from '@/lib/core/images/cropQueue'
import { publicUrl } from '@/lib/core/images/imageAddresses'
import { measureImage } from '@/lib/core/images/imageUpload'
import { usePhotoPicks } from '@/lib/core/images/photoPicks'
import { useLatestRef } from '@/lib/core/latestRef'
import { parsePostVideo, postVideoKey, type LinkedVideo } from '@/lib/core/media/postVideos'
import { i18n } from '@/lib/core/texts/i18n'
import { toast } from '@/lib/core/toast'
import type { PostImageRecord } from '@/lib/post/postRecords'

export const MAX_IMAGES = 9
export const MAX_VIDEOS = 3

/** A photo in the form of a post, identified by its URI. */
export interface PostPhoto extends CropDecision {
  uri: string
  assetId?: string | null
  fileName?: string | null
  fileSize?: number | null
  /** For a photo from a draft: its identity before it was copied there (`composeImageIdentity`). */
  composeImageId?: string
  /** The stored record of a photo that the post already has; undefined for a new one. */
  stored?: PostImageRecord
}

export const storedPhoto = (stored: PostImageRecord): PostPhoto => ({
  uri: publicUrl('post-images', stored.storage_path),
  width: stored.width,
  height: stored.height,
  crop: stored.crop,
  stored,
})

interface PostMediaOptions {
  /** What the form holds when it opens. */
  imgs?: readonly PostPhoto[]
  vids?: readonly LinkedVideo[]
  /** How to tell the member that a video is a duplicate or one too many. */
  notices?: 'toast' | 'alert'
}

/** The photos and video links in the form of a post, new or edited. */
export function usePostMedia({ imgs = [], vids = [], notices = 'toast' }: PostMediaOptions = {}) {
  const photos = usePhotos(imgs)
  return { ...photos, ...useVideoLinks(vids, notices) }
}

export type PostMedia = ReturnType<typeof usePostMedia>

const toWaiting = ({ uri, width, height }: PostPhoto) => ({
  uri,
  width: width ?? 0,
  height: height ?? 0,
})

function usePhotos(initial: readonly PostPhoto[]) {
  const [imgs, setList] = useState(initial)
  // A pick may end before the form has rendered the previous one.
  const imgsRef = useLatestRef(imgs)
  const crops = useCropQueue()

  function setImgs(next: readonly PostPhoto[]) {
    imgsRef.current = next
    setList(next)
  }
  const change = (uri: string, changed: Partial<PostPhoto>) =>
    setImgs(imgsRef.current.map((img) => (img.uri === uri ? { ...img, ...changed } : img)))
  const remove = (uris: readonly string[]) =>
    setImgs(imgsRef.current.filter((img) => !uris.includes(img.uri)))

  function add(photos: readonly PostPhoto[]) {
    setImgs([...imgsRef.current, ...photos])
    crops.startBatch(photos.map(toWaiting))
  }
  const { pick, takePhoto, addPhotos, ...picks } = usePhotoPicks({
    max: MAX_IMAGES,
    current: () => imgsRef.current,
    add,
    cropsPending: crops.current !== null,
  })

  const { current } = crops
  const cropped = current && imgs.find(({ uri }) => uri === current.uri)
  const isNew = !!cropped && !isDecided(cropped)
  const lockRatio = current
    ? lockRatioFor(
        imgs,
        current.uri,
        ({ uri }) => uri,
        (img) => img,
      )
    : undefined

  return {
    imgs,
    /** Copies the list: `usePhotoPicks` remembers what was picked by the identity of the list. */
    setImgs: (next: readonly PostPhoto[]) => setImgs([...next]),
    ...picks,
    openPicker: () => pick(),
    /** Adds photos from another source, such as a share, by the same rules as picked ones. */
    onPicked: (picked: readonly PickedImage[]) => addPhotos(picked),
    takePhoto: async () => {
      const isFull = () => imgsRef.current.length >= MAX_IMAGES
      if (isFull()) return toast(i18n.t('compose:maxImagesToast', { max: MAX_IMAGES }), 'info')
      const shot = await takePhoto()
      if (shot && !isFull()) add([{ uri: shot.uri, width: shot.width, height: shot.height }])
    },
    removeImg: (uri: string) => remove([uri]),
    /** Sorts the photos in the order of the URIs. Photos added meanwhile stay at the end. */
    reorderImgs: (uris: readonly string[]) => {
      const places = new Map(uris.map((uri, place) => [uri, place]))
      const placeOf = ({ uri }: PostPhoto) => places.get(uri) ?? MAX_IMAGES
      setImgs([...imgsRef.current].sort((one, other) => placeOf(one) - placeOf(other)))
    },

    /** Opens the crop dialog for one photo. */
    openCrop: async (img: PostPhoto) => {
      if (img.width && img.height) return crops.startBatch([toWaiting(img)])
      const size = await measureImage(img.uri).catch(() => null)
      if (!size) {
        return Alert.alert(i18n.t('post:edit.sizeFailedTitle'), i18n.t('post:edit.sizeFailedBody'))
      }
      change(img.uri, size)
      crops.startBatch([{ uri: img.uri, ...size }])
    },
    /**
     * Whether all crops are decided. If not, opens the crop dialog, which tells why: it would cover
     * a toast. Call it before sending.
     */
    ensureAllDecided: (): boolean => {
      const undecided = imgsRef.current.filter((img) => !isDecided(img))
      if (!undecided.length) return true
      crops.startBatch(undecided.map(toWaiting), { blocksSending: true })
      return false
    },
    /** The crop dialog, for `PhotoGrid` to show. */
    crop: {
      target: current,
      progress: crops.progress,
      pendingCount: crops.pendingCount,
      blocksSending: crops.blocksSending,
      lockRatio,
      allowOriginal:
        !current || (lockRatio === undefined && allowOriginal(current.width, current.height)),
      /** Whether cancelling removes the photo, since it has no crop yet. */
      removesPhoto: isNew,
      onDone: (crop: CropFractions | null) => {
        if (current) change(current.uri, { crop })
        crops.advance()
      },
      onCancel: () => {
        if (current && isNew) remove([current.uri])
        crops.advance()
      },
      /** Removes all photos that still wait for their first crop. */
      leave: () => {
        const waiting = new Set(crops.remainingUris)
        setImgs(imgsRef.current.filter((img) => img.stored || !waiting.has(img.uri)))
        crops.clear()
      },
    },
  }
}

function useVideoLinks(initial: readonly LinkedVideo[], notices: 'toast' | 'alert') {
  const [vids, setVids] = useState(initial)
  const [vidInput, setVidInput] = useState('')
  const tell = (text: string) => (notices === 'alert' ? Alert.alert(text) : toast(text, 'info'))
  const isFull = vids.length >= MAX_VIDEOS
  const video = parsePostVideo(vidInput)
  const isKnown = vids.some((other) => video && postVideoKey(other) === postVideoKey(video))
  const showInvalid = () =>
    Alert.alert(i18n.t('compose:video.invalidTitle'), i18n.t('compose:video.invalidBody'))

  return {
    vids,
    setVids,
    vidInput,
    setVidInput,
    addVideo: () => {
      if (isFull) return tell(i18n.t('compose:video.maxToast', { max: MAX_VIDEOS }))
      if (!video) return showInvalid()
      setVidInput('')
      if (isKnown) return tell(i18n.t('compose:video.duplicate'))
      setVids([...vids, video])
    },
    /** The videos to send: a link that was pasted but not added counts as well. */
    submittedVids: () => (video && !isKnown && !isFull ? [...vids, video] : vids),
    /** Whether a pasted link is a video. If not, tells the member. Call it before sending. */
    ensureVideoLink: (): boolean => {
      const isFine = isFull || !vidInput.trim() || !!video
      if (!isFine) showInvalid()
      return isFine
    },
    removeVideo: (video: LinkedVideo) =>
      setVids(vids.filter((other) => postVideoKey(other) !== postVideoKey(video))),
  }
}
