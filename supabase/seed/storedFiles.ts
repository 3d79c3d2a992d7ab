import { createHash } from 'node:crypto'

import type { Queries } from '../../dev/backend/database'

const SAVE = `
  with object as (
    insert into storage.objects (bucket_id, name, owner, owner_id, version, metadata)
    values ($1, $2, split_part($2, '/', 1)::uuid, split_part($2, '/', 1), gen_random_uuid()::text,
      $3::text::jsonb)
    returning id
  )
  insert into storage_contents.files (object_id, bytes) select id, decode($4, 'base64') from object`

/** Stores a picture as if its owner had uploaded it. */
export async function saveFile(
  tx: Queries,
  bucket: string,
  path: string,
  bytes: Uint8Array,
): Promise<void> {
  const metadata = {
    eTag: `"${createHash('md5').update(bytes).digest('hex')}"`,
    size: bytes.length,
    mimetype: 'image/jpeg',
    cacheControl: 'max-age=31536000',
    contentLength: bytes.length,
    httpStatusCode: 200,
  }
  await tx.query(SAVE, [
    bucket,
    path,
    JSON.stringify(metadata),
    Buffer.from(bytes).toString('base64'),
  ])
}
