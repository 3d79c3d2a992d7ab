import { readFileSync } from 'node:fs'
import { join } from 'node:path'

import { Hono, type Context } from 'hono'

import type { Backend } from '../server'

import { bucketRoutes } from './bucketRoutes'
import {
  assertName,
  findBucket,
  findObject,
  listObjects,
  moveObject,
  readBytes,
  removeObjects,
  saveObject,
  type StoredObject,
} from './objects'
import { jsonBody, namesOf, storageCaller } from './requests'
import { assertReadSigned, secondsOf, signRead, signUpload, uploadGrant } from './signedAddresses'
import { objectNotFound, StorageError, storageErrorResponse } from './storageError'
import { readUpload } from './uploadBody'

/** The storage service: what the client's `storage` calls reach under `/storage/v1`. */
export function storageRoutes(backend: Backend): Hono {
  const { db } = backend
  const prepared = db.asOwner((tx) =>
    tx.exec(readFileSync(join(__dirname, 'contents.sql'), 'utf8')),
  )
  const routes = new Hono()
  routes.onError(storageErrorResponse)
  routes.use(async (_, next) => {
    await prepared
    await next()
  })
  routes.route('/bucket', bucketRoutes(backend))

  const visibleObject = async (c: Context, bucket: string, name: string) => {
    assertName(name)
    return db.asCaller(await storageCaller(c, backend), (tx) => findObject(tx, bucket, name))
  }

  const anyObject = (bucket: string, name: string) =>
    db.asOwner((tx) => findObject(tx, bucket, name))

  // Fixed paths come first: the later routes would take their first segment for a bucket.
  routes.post('/object/list/:bucket', async (c) => {
    const caller = await storageCaller(c, backend)
    return c.json(await listObjects(backend, caller, c.req.param('bucket'), await jsonBody(c)))
  })

  routes.post('/object/move', async (c) => {
    const { from, to } = await readSourceAndTarget(c)
    await moveObject(backend, await storageCaller(c, backend), from, to)
    return c.json({ message: 'Successfully moved' })
  })

  routes.post('/object/copy', async (c) => {
    const { from, to } = await readSourceAndTarget(c)
    const caller = await storageCaller(c, backend)
    const object = await visibleObject(c, from.bucket, from.name)
    return c.json(
      await saveObject(
        backend,
        caller,
        { ...to, upsert: c.req.header('x-upsert') === 'true' },
        {
          bytes: await readBytes(backend, object),
          contentType: object.metadata.mimetype,
          cacheControl: object.metadata.cacheControl,
          userMetadata: object.user_metadata,
        },
      ),
    )
  })

  routes.get('/object/public/:bucket/:name{.+}', async (c) => {
    const { bucket, name } = c.req.param()
    assertName(name)
    if (!(await findBucket(backend, bucket)).public) {
      throw new StorageError(404, 'Bucket not found', 'Bucket not found')
    }
    return sendObject(c, backend, await anyObject(bucket, name), 'public')
  })

  routes.post('/object/sign/:bucket', async (c) => {
    const body = await jsonBody(c)
    const seconds = secondsOf(body.expiresIn)
    const signed = namesOf(body.paths).map(async (name) => {
      try {
        await visibleObject(c, c.req.param('bucket'), name)
      } catch (error) {
        if (!(error instanceof StorageError)) throw error
        const message = 'Either the object does not exist or you do not have access to it'
        return { error: message, path: name, signedURL: null }
      }
      const signedURL = await signRead(backend, `${c.req.param('bucket')}/${name}`, seconds)
      return { error: null, path: name, signedURL }
    })
    return c.json(await Promise.all(signed))
  })

  routes.post('/object/sign/:bucket/:name{.+}', async (c) => {
    const { bucket, name } = c.req.param()
    const seconds = secondsOf((await jsonBody(c)).expiresIn)
    await visibleObject(c, bucket, name)
    return c.json({ signedURL: await signRead(backend, `${bucket}/${name}`, seconds) })
  })

  routes.get('/object/sign/:bucket/:name{.+}', async (c) => {
    const { bucket, name } = c.req.param()
    await assertReadSigned(backend, `${bucket}/${name}`, c.req.query('token'))
    return sendObject(c, backend, await anyObject(bucket, name), 'private')
  })

  routes.post('/object/upload/sign/:bucket/:name{.+}', async (c) => {
    const { bucket, name } = c.req.param()
    assertName(name)
    await findBucket(backend, bucket)
    const upsert = c.req.header('x-upsert') === 'true'
    const caller = await storageCaller(c, backend)
    return c.json({ url: await signUpload(backend, `${bucket}/${name}`, caller, upsert) })
  })

  routes.put('/object/upload/sign/:bucket/:name{.+}', async (c) => {
    const { bucket, name } = c.req.param()
    const grant = await uploadGrant(backend, `${bucket}/${name}`, c.req.query('token'))
    const target = { bucket, name, upsert: grant.upsert }
    return c.json(await saveObject(backend, grant.caller, target, await readUpload(c.req)))
  })

  routes.get('/object/info/:bucket/:name{.+}', async (c) => {
    const { bucket, name } = c.req.param()
    const { metadata, ...object } = await visibleObject(c, bucket, name)
    return c.json({
      id: object.id,
      name: object.name,
      version: object.version,
      bucket_id: object.bucket_id,
      size: metadata.size,
      content_type: metadata.mimetype,
      cache_control: metadata.cacheControl,
      etag: metadata.eTag,
      metadata: object.user_metadata,
      last_modified: object.updated_at,
      created_at: object.created_at,
    })
  })

  routes.on(
    'GET',
    ['/object/authenticated/:bucket/:name{.+}', '/object/:bucket/:name{.+}'],
    async (c) =>
      sendObject(
        c,
        backend,
        await visibleObject(c, c.req.param('bucket'), c.req.param('name')),
        'private',
      ),
  )

  routes.on(['POST', 'PUT'], '/object/:bucket/:name{.+}', async (c) => {
    const { bucket, name } = c.req.param()
    const upsert = c.req.method === 'PUT' || c.req.header('x-upsert') === 'true'
    const caller = await storageCaller(c, backend)
    const upload = await readUpload(c.req)
    return c.json(await saveObject(backend, caller, { bucket, name, upsert }, upload))
  })

  routes.delete('/object/:bucket', async (c) => {
    const names = namesOf((await jsonBody(c)).prefixes)
    const caller = await storageCaller(c, backend)
    return c.json(await removeObjects(backend, caller, c.req.param('bucket'), names))
  })

  routes.delete('/object/:bucket/:name{.+}', async (c) => {
    const { bucket, name } = c.req.param()
    const caller = await storageCaller(c, backend)
    const removed = await removeObjects(backend, caller, bucket, [name])
    if (!removed.length) throw objectNotFound()
    return c.json({ message: 'Successfully deleted' })
  })

  return routes
}

/** Reads the source and the target of a move or copy. */
async function readSourceAndTarget(c: Context) {
  const { bucketId, sourceKey, destinationKey, destinationBucket } = await jsonBody(c)
  assertName(sourceKey)
  assertName(destinationKey)
  const bucket = String(bucketId)
  return {
    from: { bucket, name: sourceKey },
    to: { bucket: String(destinationBucket ?? bucket), name: destinationKey },
  }
}

async function sendObject(
  c: Context,
  backend: Backend,
  object: StoredObject,
  visibility: 'public' | 'private',
): Promise<Response> {
  const { eTag, mimetype, cacheControl } = object.metadata
  c.header('ETag', eTag)
  c.header('Cache-Control', `${visibility}, ${cacheControl}`)
  if (c.req.header('if-none-match') === eTag) return c.body(null, 304)
  c.header('Content-Type', mimetype)
  // Keeps browsers from running an uploaded file, such as HTML, as a page of this server.
  c.header('Content-Security-Policy', "default-src 'none'; sandbox")
  c.header('X-Content-Type-Options', 'nosniff')
  const download = c.req.query('download')
  if (download !== undefined) {
    const fileName = encodeURIComponent(download || (object.name.split('/').at(-1) ?? ''))
    c.header('Content-Disposition', `attachment; filename*=UTF-8''${fileName}`)
  }
  return c.body(new Uint8Array(await readBytes(backend, object)))
}
