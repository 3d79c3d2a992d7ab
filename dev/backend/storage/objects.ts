/*
 * Stores, finds, lists and deletes the objects of a bucket. An object has a row in
 * `storage.objects` and its content in `storage_contents`. Work on rows runs as the caller, so
 * that policies apply, while `findBucket` and `readBytes` run as the owner and check no permission
 * themselves. An upload goes through the name check, the bucket's limits, the row and then the
 * bytes. To read, a route first gets the row from `findObject` and then hands it to `readBytes`.
 */
import { createHash, randomUUID } from 'node:crypto'

import type { Claims, Queries } from '../database'
import type { Backend } from '../server'

import { invalidRequest, objectNotFound, StorageError } from './storageError'
import { assertAllowed, type BucketLimits, type Upload } from './uploadBody'

/**
 * Holds just the columns that the code reads. The rows come from `to_jsonb`, so they carry the
 * other columns too.
 */
export interface StoredObject {
  id: string
  name: string
  metadata: { eTag: string; mimetype: string; cacheControl: string }
}

interface Bucket extends BucketLimits {
  id: string
  public: boolean
}

/** The characters that the hosted service allows in a name. */
const NAME = /^[\w/!\-.*'() &$@=;:+,?]+$/

/** Throws unless a name is a plain path within its bucket, without parts such as `..`. */
export function assertName(name: unknown): asserts name is string {
  // `parts` is false for a bad name, else its segments. `a//b` splits into `a`, an empty part and
  // `b`, so it is refused, as are names that start or end with a slash.
  const parts =
    typeof name === 'string' && name.length <= 1024 && NAME.test(name) && name.split('/')
  if (!parts || parts.some((part) => part === '' || part === '.' || part === '..')) {
    throw new StorageError(400, 'InvalidKey', `Invalid key: ${String(name).slice(0, 200)}`)
  }
}

/**
 * Reads as the owner, so a bucket is found even if policies hide it from the caller. The cast
 * gives `assertAllowed` a number to compare with the size in bytes.
 */
export async function findBucket({ db }: Backend, id: string): Promise<Bucket> {
  const { rows } = await db.asOwner((tx) =>
    tx.query<Bucket>(
      `select id, public, file_size_limit::float8 as file_size_limit, allowed_mime_types
         from storage.buckets where id = $1`,
      [id],
    ),
  )
  if (!rows[0]) throw new StorageError(404, 'Bucket not found', 'Bucket not found')
  return rows[0]
}

/** Row and bytes are written in one transaction: a refused row leaves no file. */
export async function saveObject(
  backend: Backend,
  caller: Claims,
  bucket: string,
  name: string,
  upload: Upload,
): Promise<{ Id: string; Key: string }> {
  assertName(name)
  // Limits are checked before the transaction opens, so a file that is too large never reaches the
  // database.
  assertAllowed(upload, await findBucket(backend, bucket))
  const id = await backend.db.asCaller(caller, async (tx) => {
    // The row goes first: a refusal by a policy or a duplicate name throws here, before the bytes
    // are sent.
    await writeRow(tx, caller, bucket, name, upload)
    const { rows } = await tx.query<{ id: string }>(
      'select storage_contents.write($1, $2, $3)::text as id',
      [bucket, name, Buffer.from(upload.bytes).toString('base64')],
    )
    return rows[0]?.id ?? ''
  })
  return { Id: id, Key: `${bucket}/${name}` }
}

async function writeRow(
  tx: Queries,
  caller: Claims,
  bucket: string,
  name: string,
  { bytes, contentType, cacheControl }: Upload,
) {
  // The ETag is stored with its quotes, as HTTP wants it, because `sendObject` sends it and
  // compares it with `If-None-Match` unchanged.
  const metadata = {
    eTag: `"${createHash('md5').update(bytes).digest('hex')}"`,
    size: bytes.length,
    mimetype: contentType,
    cacheControl,
    lastModified: new Date().toISOString(),
    contentLength: bytes.length,
    httpStatusCode: 200,
  }
  // No `returning`: it would fail if the policies let a member write this object, but not read it.
  await tx.query(
    `insert into storage.objects (id, bucket_id, name, owner, owner_id, version, metadata)
     values (gen_random_uuid(), $1, $2, $3::text::uuid, $3, $4, $5::text::jsonb)`,
    [bucket, name, caller.sub ?? null, randomUUID(), JSON.stringify(metadata)],
  )
}

/** The row of an object that the caller may see. */
export async function findObject(tx: Queries, bucket: string, name: string): Promise<StoredObject> {
  const { rows } = await tx.query<{ object: StoredObject }>(
    'select to_jsonb(o) as object from storage.objects o where bucket_id = $1 and name = $2',
    [bucket, name],
  )
  // A missing object and one hidden by a policy give the same error, so the caller can't tell them
  // apart.
  if (!rows[0]) throw objectNotFound()
  return rows[0].object
}

/**
 * Call this only with a row that the request may read: the content is fetched by id as the owner,
 * past all policies.
 */
export async function readBytes({ db }: Backend, object: StoredObject): Promise<Uint8Array> {
  const { rows } = await db.asOwner((tx) =>
    tx.query<{ base64: string }>(
      `select encode(bytes, 'base64') as base64 from storage_contents.files where object_id = $1`,
      [object.id],
    ),
  )
  if (!rows[0]) throw objectNotFound()
  return Buffer.from(rows[0].base64, 'base64')
}

/** Deletes and returns the objects that the caller may delete. Ignores the other names. */
export async function removeObjects(
  { db }: Backend,
  caller: Claims,
  bucket: string,
  names: string[],
): Promise<StoredObject[]> {
  return db.asCaller(caller, async (tx) => {
    // The last argument limits the setting to this transaction, so it has to run on the same `tx`
    // as the delete.
    await tx.query(`select set_config('storage.allow_delete_query', 'true', true)`)
    const { rows } = await tx.query<{ object: StoredObject }>(
      `delete from storage.objects o where bucket_id = $1
          and name in (select jsonb_array_elements_text($2::text::jsonb))
       returning to_jsonb(o) as object`,
      [bucket, JSON.stringify(names)],
    )
    return rows.map((row) => row.object)
  })
}

/**
 * The column is put into the SQL text, since a parameter can't name a column. This list is what
 * keeps other text out, and `entries` must yield each name in it.
 */
const SORTED_BY = ['name', 'updated_at', 'created_at', 'last_accessed_at']

export interface ListOptions {
  prefix?: string
  search?: string
  limit?: number
  offset?: number
  sortBy?: { column?: string; order?: string }
}

/** Lists one folder of a bucket: files with their metadata, subfolders with only a name. */
export async function listObjects(
  { db }: Backend,
  caller: Claims,
  bucket: string,
  options: ListOptions,
): Promise<Partial<StoredObject>[]> {
  // `/a/b/` becomes `a/b` and is matched as `a/b/`, so that `a/bc.txt` stays out. An empty prefix
  // stays empty and lists the top of the bucket.
  const folder = String(options.prefix ?? '').replace(/^\/+|\/+$/g, '')
  const column = options.sortBy?.column ?? 'name'
  if (!SORTED_BY.includes(column)) throw invalidRequest(`Cannot sort by ${column}`)
  const direction = options.sortBy?.order === 'desc' ? 'desc' : 'asc'
  const { rows } = await db.asCaller(caller, async (tx) => {
    // Policies can read what the service is doing.
    await tx.query(`select set_config('storage.operation', 'storage.object.list', true)`)
    // With the prefix `u`, the objects `u/a.txt`, `u/x/b.txt` and `u/x/c.txt` have the paths
    // `a.txt`, `x/b.txt` and `x/c.txt`. The result is the file `a.txt` and one folder `x` whose
    // other fields are null. Limit and offset count these entries, not the objects below them, and
    // a limit of 0 falls back to 100. Sorting by name as well keeps pages stable when the first
    // column ties.
    return tx.query<{ entry: Partial<StoredObject> }>(
      `with below as (
         select o.*, substr(o.name, length($2) + 1) as path
           from storage.objects o where o.bucket_id = $1 and starts_with(o.name, $2)
       ), entries as (
         select path as name, id, updated_at, created_at, last_accessed_at, metadata
           from below where position('/' in path) = 0
         union all
         select distinct split_part(path, '/', 1), null::uuid, null::timestamptz,
                null::timestamptz, null::timestamptz, null::jsonb
           from below where position('/' in path) > 0
       )
       select to_jsonb(e) as entry from entries e where starts_with(lower(name), lower($3))
        order by ${column} ${direction}, name limit $4 offset $5`,
      [
        bucket,
        folder && `${folder}/`,
        String(options.search ?? ''),
        Number(options.limit) || 100,
        Number(options.offset) || 0,
      ],
    )
  })
  return rows.map((row) => row.entry)
}
