import { createHash } from 'node:crypto'

import type { Queries } from '../../dev/backend/database'

export interface StoredFile {
  bucket: string
  /** `<owner>/<file>` */
  path: string
  bytes: Buffer
}

const SAVE = `
  with object as (
    insert into storage.objects (bucket_id, name, owner, owner_id, version, metadata)
    values ($1, $2, split_part($2, '/', 1)::uuid, split_part($2, '/', 1), gen_random_uuid()::text,
      $3::text::jsonb)
    returning id
  )
  insert into storage_contents.files (object_id, bytes) select id, decode($4, 'base64') from object`

/** Puts pictures where an upload of their owner would have put them. */
export async function saveFiles(tx: Queries, files: StoredFile[]): Promise<void> {
  for (const { bucket, path, bytes } of files) {
    const metadata = {
      eTag: `"${createHash('md5').update(bytes).digest('hex')}"`,
      size: bytes.length,
      mimetype: 'image/jpeg',
      cacheControl: 'max-age=31536000',
      contentLength: bytes.length,
      httpStatusCode: 200,
    }
    await tx.query(SAVE, [bucket, path, JSON.stringify(metadata), bytes.toString('base64')])
  }
}
