/*
 * Serves bucket management over HTTP: listing, reading, creating, changing, emptying and deleting.
 * Each handler works out its caller with `storageCaller` and runs its SQL through `db.asCaller`,
 * so the policies of the database decide which rows it can see or change. Limits from a JSON body
 * pass through `sizeLimit` and `mimeTypes` before they become query parameters. Failures are
 * thrown as errors and not answered here, so the app that mounts these routes needs a handler for
 * `StorageError`.
 */
import { Hono } from 'hono'

import type { Backend } from '../server'

import { allowDeletes } from './objects'
import { jsonBody, storageCaller } from './requests'
import { invalidRequest, StorageError } from './storageError'

const UNITS: Record<string, number> = { '': 1, KB: 2 ** 10, MB: 2 ** 20, GB: 2 ** 30 }

/** Reads a size in bytes from a number or a string such as `5MB`. Null means no limit. */
function sizeLimit(value: unknown): number | null {
  if (value === undefined || value === null) return null
  // `5MB` gives digits `5` and unit `MB`, so 5 * 2 ** 20 = 5242880. A plain 100 has no unit and
  // counts as bytes. `1.5MB` or `-1` doesn't match, which leaves `digits` undefined.
  const [, digits, unit = ''] = /^(\d+)\s*(KB|MB|GB)?$/i.exec(String(value)) ?? []
  if (!digits) throw invalidRequest('file_size_limit must be a number of bytes')
  return Number(digits) * (UNITS[unit.toUpperCase()] ?? 1)
}

/**
 * The SQL unpacks this JSON text into a text array. An empty list is stored as null, because
 * `array_agg` over no rows gives null.
 */
const mimeTypes = (value: unknown) => (Array.isArray(value) ? JSON.stringify(value) : null)

/** Buckets can be managed only with the service key: row-level security stops everybody else. */
export function bucketRoutes(backend: Backend): Hono {
  const { db } = backend
  const routes = new Hono()

  const bucketNotFound = () => new StorageError(404, 'Bucket not found', 'Bucket not found')

  routes.get('/', async (c) => {
    const { rows } = await db.asCaller(await storageCaller(c, backend), (tx) =>
      tx.query<{ bucket: object }>(
        'select to_jsonb(b) as bucket from storage.buckets b order by name',
      ),
    )
    return c.json(rows.map((row) => row.bucket))
  })

  routes.get('/:id', async (c) => {
    const { rows } = await db.asCaller(await storageCaller(c, backend), (tx) =>
      tx.query<{ bucket: object }>(
        'select to_jsonb(b) as bucket from storage.buckets b where id = $1',
        [c.req.param('id')],
      ),
    )
    if (!rows[0]) throw bucketNotFound()
    return c.json(rows[0].bucket)
  })

  routes.post('/', async (c) => {
    const body = await jsonBody(c)
    const id = String(body.id ?? body.name ?? '')
    if (!/^[\w.-]{1,100}$/.test(id)) throw invalidRequest('Bucket name invalid')
    await db.asCaller(await storageCaller(c, backend), (tx) =>
      tx.query(
        `insert into storage.buckets (id, name, public, file_size_limit, allowed_mime_types)
         values ($1, $1, $2, $3, (select array_agg(t) from jsonb_array_elements_text($4::text::jsonb) t))`,
        [
          id,
          body.public === true,
          sizeLimit(body.file_size_limit),
          mimeTypes(body.allowed_mime_types),
        ],
      ),
    )
    return c.json({ name: id })
  })

  routes.put('/:id', async (c) => {
    const body = await jsonBody(c)
    // A missing field must differ from an explicit null: `{}` keeps the size limit, while
    // `{"file_size_limit": null}` clears it. That is why each limit is sent with an `in` flag, $3
    // and $5. `public` has no such flag, so anything but a boolean keeps the old value.
    const { rows } = await db.asCaller(await storageCaller(c, backend), (tx) =>
      tx.query(
        `update storage.buckets
            set public = coalesce($2, public), updated_at = now(),
                file_size_limit = case when $3 then $4 else file_size_limit end,
                allowed_mime_types = case when $5
                  then (select array_agg(t) from jsonb_array_elements_text($6::text::jsonb) t)
                  else allowed_mime_types end
          where id = $1 returning id`,
        [
          c.req.param('id'),
          typeof body.public === 'boolean' ? body.public : null,
          'file_size_limit' in body,
          sizeLimit(body.file_size_limit),
          'allowed_mime_types' in body,
          mimeTypes(body.allowed_mime_types),
        ],
      ),
    )
    if (!rows.length) throw bucketNotFound()
    return c.json({ message: 'Successfully updated' })
  })

  routes.post('/:id/empty', async (c) => {
    await db.asCaller(await storageCaller(c, backend), async (tx) => {
      await allowDeletes(tx)
      await tx.query('delete from storage.objects where bucket_id = $1', [c.req.param('id')])
    })
    return c.json({ message: 'Successfully emptied' })
  })

  routes.delete('/:id', async (c) => {
    await db.asCaller(await storageCaller(c, backend), async (tx) => {
      await allowDeletes(tx)
      const id = c.req.param('id')
      // The empty select list is valid in Postgres. Only the number of rows matters here.
      const objects = 'select from storage.objects where bucket_id = $1 limit 1'
      if ((await tx.query(objects, [id])).rows.length) {
        throw new StorageError(409, 'InvalidRequest', 'The bucket you tried to delete is not empty')
      }
      // `returning id` shows whether a row was really deleted: a policy that hides the bucket
      // gives no rows, not an error.
      const { rows } = await tx.query('delete from storage.buckets where id = $1 returning id', [
        id,
      ])
      if (!rows.length) throw bucketNotFound()
    })
    return c.json({ message: 'Successfully deleted' })
  })

  return routes
}
