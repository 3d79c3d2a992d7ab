/** @jest-environment <rootDir>/dev/testing/backendEnvironment.js */
import { START_TIMEOUT, startBackend, type Client, type TestBackend } from '@/dev/testing/backend'

const JPEG = { contentType: 'image/jpeg' }

/**
 * All tests share one backend and these two members. Files stay between tests, and since
 * overwriting is refused, a path may be uploaded only once per bucket.
 */
let backend: TestBackend
let member: { client: Client; id: string }
let stranger: { client: Client; id: string }
beforeAll(async () => {
  backend = await startBackend([
    '--memory',
    '--no-seed',
    '--sql',
    'dev/backend/storage/fixture/schema.sql',
  ])
  member = await backend.signUp()
  stranger = await backend.signUp()
}, START_TIMEOUT)
afterAll(() => backend.close())

/**
 * The array is created with exactly these values, so its buffer has no spare bytes.
 */
const bytes = (...values: number[]) => new Uint8Array(values).buffer

test('anybody can read a public picture, with its content type and ETag', async () => {
  const faces = member.client.storage.from('faces')
  const path = `${member.id}/face.jpg`
  expect((await faces.upload(path, bytes(255, 216, 0), JPEG)).error).toBeNull()

  const address = faces.getPublicUrl(path).data.publicUrl
  // A plain `fetch` sends no token, so this reads as an anonymous visitor.
  const picture = await fetch(address)
  expect(picture.headers.get('content-type')).toBe('image/jpeg')
  expect([...new Uint8Array(await picture.arrayBuffer())]).toEqual([255, 216, 0])
  // If the header were missing, the empty string would match no ETag and the next check would
  // fail.
  const etag = picture.headers.get('etag') ?? ''
  expect((await fetch(address, { headers: { 'If-None-Match': etag } })).status).toBe(304)
  // The stranger doesn't use the public address here. The bucket is public, so the policies are
  // not asked.
  expect((await stranger.client.storage.from('faces').exists(path)).data).toBe(true)

  const twice = await faces.upload(path, bytes(1), JPEG)
  // The real status is in the body, as a string. The HTTP status of client errors is 400.
  expect(twice.error).toMatchObject({ statusCode: '409', message: 'The resource already exists' })
})

test('a browser sends a file as a form', async () => {
  const letters = member.client.storage.from('letters')
  const path = `${member.id}/hello.txt`
  // A `Blob` makes the client send a form, which takes the path through `readForm`. The type comes
  // from the blob, so no option is passed. The text takes more than one byte per character, which
  // would show a wrong decoding.
  const file = new Blob(['你好'], { type: 'text/plain' })
  expect((await letters.upload(path, file)).error).toBeNull()
  expect(await (await letters.download(path)).data?.text()).toBe('你好')
  expect((await letters.exists(path)).data).toBe(true)
})

test('RLS policies guard every access to a file, and a refused upload stores nothing', async () => {
  const path = `${member.id}/secret.txt`
  const own = member.client.storage.from('letters')
  const foreign = stranger.client.storage.from('letters')
  await own.upload(path, bytes(1))

  const intruded = await foreign.upload(`${member.id}/planted.txt`, bytes(1))
  expect(intruded.error).toMatchObject({
    statusCode: '403',
    message: 'new row violates row-level security policy',
  })
  // The stranger isn't told that the file exists.
  expect((await foreign.createSignedUrl(path, 60)).error?.message).toBe('Object not found')
  // Policies filter the rows of a delete, so a foreign file gives an empty list and no error.
  expect((await foreign.remove([path])).data).toEqual([])
  // The bucket isn't public, so its public address fails. The 404 inside the body travels as HTTP
  // status 400.
  expect((await fetch(own.getPublicUrl(path).data.publicUrl)).status).toBe(400)

  const names = (await own.list(member.id)).data?.map((file) => file.name)
  expect(names).toContain('secret.txt')
  expect(names).not.toContain('planted.txt')
  // This also proves that the stranger's attempt above deleted nothing.
  expect((await own.remove([path])).data).toMatchObject([{ name: path }])
  expect((await own.createSignedUrl(path, 60)).error?.message).toBe('Object not found')
})

test('a signed URL opens one file until it expires', async () => {
  const letters = member.client.storage.from('letters')
  const path = `${member.id}/lent.txt`
  await letters.upload(path, bytes(1))
  // This second file must exist. Otherwise the check with the changed address would get its 400
  // from a missing file and prove nothing about the signature.
  await letters.upload(`${member.id}/kept.txt`, bytes(2))
  // `signToken` rounds the current time down to a second, so 2 seconds may last little more than
  // one. Both requests below have to finish within that time.
  const address = (await letters.createSignedUrl(path, 2)).data?.signedUrl ?? ''
  expect((await fetch(address)).status).toBe(200)
  expect((await fetch(address.replace('lent', 'kept'))).status).toBe(400)

  // Waiting 3 seconds is past the expiry, however the start was rounded.
  await new Promise((resolve) => setTimeout(resolve, 3000))
  const late = await fetch(address)
  expect(late.status).toBe(400)
  expect(await late.json()).toMatchObject({ error: 'InvalidJWT' })
})

test.each([
  ['a parent folder (..)', '/..%2F..%2Fother.jpg', 'InvalidKey'],
  ['an empty folder name', '/%2Fa.jpg', 'InvalidKey'],
  ['a control character', '/a%00.jpg', 'InvalidKey'],
  ['a character that hosted projects refuse', '/照片.jpg', 'InvalidKey'],
])('%s is refused in a path', async (_, path, error) => {
  const { data } = await member.client.auth.getSession()
  // The address is built by hand with `%2F`, since `fetch` would resolve a plain `/../` before
  // sending it. The server decodes the name and finds the `..` parts.
  const reply = await fetch(`${backend.url}/storage/v1/object/faces/${member.id}${path}`, {
    method: 'POST',
    headers: {
      Authorization: `Bearer ${data.session?.access_token}`,
      'Content-Type': 'image/jpeg',
    },
    body: bytes(1),
  })
  expect(await reply.json()).toMatchObject({ statusCode: '400', error })
})

test('the client learns what this backend lacks', async () => {
  const letters = member.client.storage.from('letters')
  const path = `${member.id}/draft.txt`
  const errors = [
    (await letters.createSignedUploadUrl(path)).error,
    (await letters.upload(path, bytes(1), { upsert: true })).error,
    (await backend.operator().storage.createBucket('more')).error,
  ]
  // The messages are compared in the order of the calls above.
  expect(errors.map((error) => error?.message)).toEqual([
    `The development backend does not support POST /storage/v1/object/upload/sign/letters/${path}`,
    'The development backend does not overwrite files',
    'The development backend does not support POST /storage/v1/bucket',
  ])
})

test('the client gets the errors of bucket limits and triggers', async () => {
  const faces = member.client.storage.from('faces')
  // 101 bytes are far below the default limit of 50 MiB, so this refusal can only come from the
  // bucket's own limit.
  const large = await faces.upload(`${member.id}/large.jpg`, new ArrayBuffer(101), JPEG)
  expect(large.error).toMatchObject({ statusCode: '413' })
  const text = await faces.upload(`${member.id}/a.txt`, 'text', { contentType: 'text/plain' })
  expect(text.error).toMatchObject({ statusCode: '415' })
  // Size and type pass here, so the error comes from the database. P0001 is the code of an
  // exception raised in PL/pgSQL, and the client sees the code but not the text.
  const draft = await faces.upload(`${member.id}/draft.jpg`, bytes(1), JPEG)
  expect(draft.error?.message).toBe('database error, code: P0001')
})
