import {
  scrubBreadcrumb,
  scrubSentryEvent,
  scrubSpan,
  scrubUrlString,
} from '@/lib/shell/errorScrubbing'

const OBJECT = '/storage/v1/object'

test.each([
  [`${OBJECT}/public/post-images/u1/p_1.jpg`, `${OBJECT}/public/post-images/[redacted]`],
  [
    '/storage/v1/render/image/public/avatars/u1/a.jpg?width=64',
    '/storage/v1/render/image/public/avatars/[redacted]?width=64',
  ],
  [
    `${OBJECT}/sign/chat-images/u1/a.jpg?token=abc`,
    `${OBJECT}/sign/chat-images/[redacted]?token=[redacted]`,
  ],
  [`${OBJECT}/upload/sign/x/u1/a.jpg`, `${OBJECT}/upload/sign/x/[redacted]`],
  [`${OBJECT}/x/u1/a.jpg, ${OBJECT}/y/b`, `${OBJECT}/x/[redacted], ${OBJECT}/y/[redacted]`],
  [`${OBJECT}/list/post-images`, `${OBJECT}/list/post-images`],
  [`${OBJECT}/public/post-images`, `${OBJECT}/public/post-images`],
  [`${OBJECT}/listed/u1`, `${OBJECT}/listed/[redacted]`],
  [
    '%2Fstorage%2Fv1%2Fobject%2Fsign%2Fchat-images%2Fu1%2Fa.jpg%3Fwidth',
    '%2Fstorage%2Fv1%2Fobject%2Fsign%2Fchat-images%2F[redacted]%3Fwidth',
  ],
  [
    'upload failed: /collection-images/u1/c_1.jpg (again)',
    'upload failed: /collection-images/[redacted] (again)',
  ],
  ['/avatars/u1/a.jpg', '/avatars/u1/a.jpg'],
  [
    '#access_token=a&refresh_token=b?c&type=recovery',
    '#access_token=[redacted]&refresh_token=[redacted]&type=recovery',
  ],
  [
    '?CODE=1&auth_code=2&token_type=3&code=',
    '?CODE=[redacted]&auth_code=2&token_type=3&code=[redacted]',
  ],
  ['to%3Ftoken_hash%3Dabc%26x%3D1', 'to%3Ftoken_hash%3D[redacted]%26x%3D1'],
])('%s', (text, scrubbed) => {
  expect(scrubUrlString(text)).toBe(scrubbed)
})

test('an event is scrubbed in all fields that can contain URLs, and nowhere else', () => {
  const secret = '/chat-images/u1/a.jpg'
  const clean = '/chat-images/[redacted]'
  const frames = [{ filename: secret }]
  const event = {
    request: { url: secret, query_string: 'code=1&state=2', method: secret },
    transaction: secret,
    message: secret,
    logentry: { message: secret, params: [secret] },
    exception: { values: [{ value: secret, stacktrace: { frames } }, null] },
    breadcrumbs: [{ message: secret, data: { url: secret } }],
    spans: [{ description: secret, data: { 'http.query': 'code=1' } }],
    contexts: { trace: { description: secret }, device: { name: secret } },
    tags: { address: secret },
  }
  expect(scrubSentryEvent(event)).toBe(event)
  expect(event).toEqual({
    request: { url: clean, query_string: 'code=[redacted]&state=2', method: secret },
    transaction: clean,
    message: clean,
    logentry: { message: clean, params: [clean] },
    exception: { values: [{ value: clean, stacktrace: { frames } }, null] },
    breadcrumbs: [{ message: clean, data: { url: clean } }],
    spans: [{ description: clean, data: { 'http.query': 'code=[redacted]' } }],
    contexts: { trace: { description: clean }, device: { name: secret } },
    tags: { address: secret },
  })
})

test('deep and circular data is truncated in a copy', () => {
  const secret = '?token=1'
  const deep = { a: { b: { c: { d: { record: {}, text: secret } } } } }
  const loop: Record<string, unknown> = { shared: deep.a.b.c.d.record }
  loop.self = loop
  const failure = new Error(secret)
  const event = { extra: deep, logentry: { loop, twice: [loop.shared, loop.shared] } }
  expect(scrubSentryEvent({ ...event })).toEqual({
    extra: { a: { b: { c: { d: { record: '[Truncated]', text: '?token=[redacted]' } } } } },
    logentry: { loop: { shared: {}, self: '[Circular]' }, twice: [{}, {}] },
  })
  expect(deep.a.b.c.d.text).toBe(secret)

  const data = { failure, count: 3, none: null }
  expect(scrubBreadcrumb({ data }).data).toEqual(data)
  expect(scrubSpan({ data: { failure } }).data.failure).toBe(failure)
})
