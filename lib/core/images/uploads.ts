import type { SupabaseClient } from '@supabase/supabase-js'

import type { Database } from '@/lib/core/backend/database.types'
import { isDefiniteRefusal } from '@/lib/core/backend/refusals'
import { supabase } from '@/lib/core/backend/supabase'
import {
  thumbStoragePath,
  type PrivateBucket,
  type PublicBucket,
} from '@/lib/core/images/imageAddresses'
import {
  compressAndUpload,
  compressAndUploadWithThumb,
  LISTING_LONG_EDGE,
  LISTING_QUALITY,
  type UploadedImageRecord,
} from '@/lib/core/images/imageUpload'
import { reportBackgroundFailure } from '@/lib/core/texts/errors'

type Client = SupabaseClient<Database>
type Bucket = PublicBucket | PrivateBucket

/** Only post photos are stored with a thumbnail beside them. */
const hasThumbnails = (bucket: Bucket) => bucket === 'post-images'

/** Removes stored pictures, thumbnails included. Never fails: what stays is only reported. */
export async function removeStored(
  bucket: Bucket,
  paths: readonly string[],
  client: Client = supabase,
): Promise<void> {
  if (!paths.length) return
  const all = hasThumbnails(bucket)
    ? paths.flatMap((path) => [path, thumbStoragePath(path)])
    : paths
  const { error } = await client.storage
    .from(bucket)
    .remove([...all])
    .catch((failure: unknown) => ({ error: failure }))
  if (error) reportBackgroundFailure(error, `pictures left in ${bucket}`)
}

const unclear = new WeakSet<object>()

/**
 * Whether a submission failed in a way that may hide a success: it was sent, and nobody knows what
 * became of it. Its pictures stay, and sending it again has to find what is already there.
 */
export const isLostReply = (error: unknown): boolean =>
  typeof error === 'object' && error !== null && unclear.has(error)

interface PickedImage {
  uri: string
  width?: number | null
  height?: number | null
}

/** An answer of the backend. */
export type Reply<Data> = PromiseLike<{ data: Data; error: object | null; status: number }>

export interface Submission {
  /** Stores a picture in the member's folder; the tag is the beginning of its name. */
  upload: (picture: PickedImage, tag: string) => Promise<UploadedImageRecord>
  /** Makes the call that the pictures are for. */
  send: <Data>(call: Reply<Data>) => Promise<Data>
  /** The same for a call that may be repeated: it goes out again when its answer is lost. */
  sendUntilAnswered: <Data>(call: () => Reply<Data>) => Promise<Data>
  /** Where the pictures of this attempt lie so far. */
  readonly paths: readonly string[]
}

interface UploadOptions {
  client?: Client
  /** The most that the longer side may have, except for post photos. */
  longEdge?: number
  /** Called between the steps; what it throws ends the submission. */
  checkpoint?: () => void
  /** The pictures of an unanswered attempt, which now goes out again. */
  earlierPaths?: readonly string[]
}

/**
 * Uploads pictures and sends what refers to them. When that certainly did not happen, the pictures
 * are removed again; after a lost reply they stay (`isLostReply`).
 *
 *     await withUploads('wanted-images', uid, async ({ upload, send }) => {
 *       const { storage_path } = await upload(photo, String(Date.now()))
 *       return send(supabase.from('wanted_posts').insert({ …, image_path: storage_path }))
 *     })
 */
export async function withUploads<Result>(
  bucket: Bucket | null,
  uid: string,
  submit: (submission: Submission) => Promise<Result>,
  { client = supabase, checkpoint, longEdge = LISTING_LONG_EDGE, earlierPaths }: UploadOptions = {},
): Promise<Result> {
  const paths = [...(earlierPaths ?? [])]
  let outcome = (earlierPaths ? 'unclear' : 'unsent') as 'unsent' | 'unclear' | 'stored'

  async function send<Data>(call: Reply<Data>): Promise<Data> {
    checkpoint?.()
    const before = outcome
    outcome = 'unclear'
    const { data, error, status } = await call
    if (error) {
      // What refuses a repeated call has not taken the first one, unless it didn't even look.
      const refused = earlierPaths && status !== 401 ? 'unsent' : before
      if (isDefiniteRefusal(error, status)) outcome = refused
      throw error
    }
    outcome = 'stored'
    return data
  }

  try {
    return await submit({
      paths,
      async upload({ uri, width, height }, tag) {
        if (!bucket) throw new Error('Nothing to upload to')
        checkpoint?.()
        const to = { bucket, folder: uid, prefix: tag }
        const size = width && height ? { width, height } : undefined
        const options = { size, checkpoint, client }
        if (hasThumbnails(bucket)) {
          return compressAndUploadWithThumb(uri, to, {
            ...options,
            onUploaded: ({ storage_path }) => paths.push(storage_path),
          })
        }
        const quality = LISTING_QUALITY
        const record = await compressAndUpload(uri, to, { ...options, longEdge, quality })
        paths.push(record.storage_path)
        return record
      },
      send,
      sendUntilAnswered: (call) =>
        send(call()).catch((error: unknown) => {
          if (outcome !== 'unclear') throw error
          return send(call())
        }),
    })
  } catch (error) {
    if (bucket && outcome === 'unsent') await removeStored(bucket, paths, client)
    if (outcome === 'unclear' && typeof error === 'object' && error !== null) unclear.add(error)
    throw error
  }
}
