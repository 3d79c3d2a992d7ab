/*
 * Maps the HTTP calls of the storage service to the functions that list, sign, read, save and
 * delete objects. Requests first wait until the tables for contents are prepared, and errors end
 * in `storageErrorResponse`. An object is reached either through `visibleObject`, where the
 * caller's policies decide, or through `anyObject`, where the route itself must have settled
 * access by a public bucket or a signed token. Both ways of reading end in `sendObject`. The order
 * of the routes matters, since the general ones would also match the fixed paths.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'

import { Hono, type Context } from 'hono'

import type { Backend } from '../server'

import {
  assertName,
  findBucket,
  findObject,
  listObjects,
  readBytes,
  removeObjects,
  saveObject,
  type StoredObject,
} from './objects'
import { jsonBody, namesOf, storageCaller } from './requests'
import { assertSigned, secondsOf, signAddress } from './signedAddresses'
import { invalidRequest, StorageError, storageErrorResponse } from './storageError'
import { readUpload } from './uploadBody'

/** The storage service: what the client's `storage` calls reach under `/storage/v1`. */
export function storageRoutes(backend: Backend): Hono {
  const { db } = backend
  // Runs once for each call of `storageRoutes`. The promise is kept, so requests share it, and if
  // the script fails, every request fails with that error.
  const prepared = db.asOwner((tx) =>
    tx.exec(readFileSync(join(__dirname, 'contents.sql'), 'utf8')),
  )
  const routes = new Hono()
  routes.onError(storageErrorResponse)
  // Must be registered before the routes, because Hono runs handlers in the order of registration.
  routes.use(async (_, next) => {
    await prepared
    await next()
  })

  const visibleObject = async (c: Context, bucket: string, name: string) => {
    assertName(name)
    return db.asCaller(await storageCaller(c, backend), (tx) => findObject(tx, bucket, name))
  }

  // Skips the policies, so call it only after the route has established that the file may be read.
  const anyObject = (bucket: string, name: string) =>
    db.asOwner((tx) => findObject(tx, bucket, name))

  // Fixed paths come first: the later routes would take their first segment for a bucket.
  routes.post('/object/list/:bucket', async (c) => {
    const caller = await storageCaller(c, backend)
    return c.json(await listObjects(backend, caller, c.req.param('bucket'), await jsonBody(c)))
  })

  routes.get('/object/public/:bucket/:name{.+}', async (c) => {
    const { bucket, name } = c.req.param()
    assertName(name)
    // A private bucket is answered like a missing one.
    if (!(await findBucket(backend, bucket)).public) {
      throw new StorageError(404, 'Bucket not found', 'Bucket not found')
    }
    return sendObject(c, backend, await anyObject(bucket, name), 'public')
  })

  routes.post('/object/sign/:bucket', async (c) => {
    const body = await jsonBody(c)
    const seconds = secondsOf(body.expiresIn)
    // A path that can't be signed becomes an entry with an error, so it doesn't spoil the others.
    // An error of another kind, such as an invalid token, fails the whole request. `Promise.all`
    // keeps the order of the paths.
    const signed = namesOf(body.paths).map(async (name) => {
      try {
        await visibleObject(c, c.req.param('bucket'), name)
      } catch (error) {
        if (!(error instanceof StorageError)) throw error
        const message = 'Either the object does not exist or you do not have access to it'
        return { error: message, path: name, signedURL: null }
      }
      const signedURL = await signAddress(backend, `${c.req.param('bucket')}/${name}`, seconds)
      return { error: null, path: name, signedURL }
    })
    return c.json(await Promise.all(signed))
  })

  routes.post('/object/sign/:bucket/:name{.+}', async (c) => {
    const { bucket, name } = c.req.param()
    const seconds = secondsOf((await jsonBody(c)).expiresIn)
    await visibleObject(c, bucket, name)
    return c.json({ signedURL: await signAddress(backend, `${bucket}/${name}`, seconds) })
  })

  routes.get('/object/sign/:bucket/:name{.+}', async (c) => {
    const { bucket, name } = c.req.param()
    // The token stands in for the caller here. Its key must equal `bucket/name` exactly as it was
    // when signed, so a token for `b/x.txt` doesn't open `b/y.txt`.
    await assertSigned(backend, `${bucket}/${name}`, c.req.query('token'))
    return sendObject(c, backend, await anyObject(bucket, name), 'private')
  })

  // Uploads to signed addresses and details of files would look like files in buckets of these names.
  routes.on(['GET', 'POST'], ['/object/upload/*', '/object/info/*'], (c) => c.notFound())

  routes.get('/object/:bucket/:name{.+}', async (c) => {
    const { bucket, name } = c.req.param()
    // Policies don't guard the files of public buckets, which anybody may read at their public address.
    const read = (await findBucket(backend, bucket)).public
      ? anyObject(bucket, name)
      : visibleObject(c, bucket, name)
    return sendObject(c, backend, await read, 'private')
  })

  routes.post('/object/:bucket/:name{.+}', async (c) => {
    const { bucket, name } = c.req.param()
    // Refused before the body is read, so that no client believes a file was replaced.
    if (c.req.header('x-upsert') === 'true') {
      throw invalidRequest('The development backend does not overwrite files')
    }
    // An invalid token is refused before the upload is read into memory.
    const caller = await storageCaller(c, backend)
    return c.json(await saveObject(backend, caller, bucket, name, await readUpload(c.req)))
  })

  routes.delete('/object/:bucket', async (c) => {
    const names = namesOf((await jsonBody(c)).prefixes)
    const caller = await storageCaller(c, backend)
    return c.json(await removeObjects(backend, caller, c.req.param('bucket'), names))
  })

  return routes
}

/**
 * Does no access check: the object passed in must already be cleared for this request.
 */
async function sendObject(
  c: Context,
  backend: Backend,
  object: StoredObject,
  visibility: 'public' | 'private',
): Promise<Response> {
  const { eTag, mimetype, cacheControl } = object.metadata
  c.header('ETag', eTag)
  c.header('Cache-Control', `${visibility}, ${cacheControl}`)
  // Only an identical ETag counts as a match. The bytes are loaded at the very end, so a 304 never
  // fetches them.
  if (c.req.header('if-none-match') === eTag) return c.body(null, 304)
  c.header('Content-Type', mimetype)
  // Keeps browsers from running an uploaded file, such as HTML, as a page of this server.
  c.header('Content-Security-Policy', "default-src 'none'; sandbox")
  c.header('X-Content-Type-Options', 'nosniff')
  const download = c.req.query('download')
  if (download !== undefined) {
    // An empty `download` uses the last part of the object's name: `u/a b.txt` is offered as `a
    // b.txt`, sent as `a%20b.txt`. The encoding also keeps quotes and line breaks out of the
    // header.
    const fileName = encodeURIComponent(download || (object.name.split('/').at(-1) ?? ''))
    c.header('Content-Disposition', `attachment; filename*=UTF-8''${fileName}`)
  }
  return c.body(new Uint8Array(await readBytes(backend, object)))
}
