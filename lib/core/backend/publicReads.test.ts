import {
  fetchPublicWebPinnedPosts,
  fetchPublicWebPosts,
  fetchPublicWebProfile,
  fetchPublicWebUsers,
} from '@/lib/core/backend/publicReads'

const request = jest.fn()
const networkFetch = globalThis.fetch
beforeEach(() => {
  request.mockReset()
  globalThis.fetch = request
})
afterAll(() => {
  globalThis.fetch = networkFetch
})

const answer = (body: unknown, status = 200) =>
  request.mockResolvedValueOnce(new Response(JSON.stringify(body), { status }))
const sentArguments = () => JSON.parse(request.mock.lastCall?.[1].body)

test('missing options get their defaults, and a blank search is sent as null', async () => {
  answer({ items: [] })
  await fetchPublicWebPosts({ search: '  ' })
  expect(request.mock.lastCall?.[0]).toMatch(/\/rpc\/get_public_web_posts$/)
  expect(sentArguments()).toEqual({
    p_limit: 20,
    p_cursor: null,
    p_sort: 'newest',
    p_seed: null,
    p_search: null,
    p_cat: null,
    p_scale: null,
    p_post_type: null,
    p_author: null,
    p_id: null,
    p_sale_only: false,
  })

  answer({ items: [] })
  await fetchPublicWebUsers(' mei ', { id: 9 })
  expect(sentArguments()).toEqual({ p_limit: 30, p_before: { id: 9 }, p_search: 'mei' })
})

test('a refusal reaches the caller, except for pinned posts', async () => {
  const refusal = { code: 'P0001', message: 'no', details: null, hint: null }
  answer(refusal, 400)
  await expect(fetchPublicWebProfile('mei')).rejects.toMatchObject({ code: 'P0001' })

  answer(refusal, 400)
  expect(await fetchPublicWebPinnedPosts('mei')).toEqual([])
  answer({ not: 'a list' })
  expect(await fetchPublicWebPinnedPosts('mei')).toEqual([])
  answer([{ id: 1 }])
  expect(await fetchPublicWebPinnedPosts('mei')).toEqual([{ id: 1 }])
})

test('a request of a guest times out if there is no response', async () => {
  jest.useFakeTimers()
  request.mockImplementation(
    (_, { signal }: { signal: AbortSignal }) =>
      new Promise((_resolve, reject) =>
        signal.addEventListener('abort', () => reject(new Error('Aborted'))),
      ),
  )
  const failure = fetchPublicWebPosts().catch((error: Error) => error)
  await jest.advanceTimersByTimeAsync(30_000)
  jest.useRealTimers()
  expect(await failure).toMatchObject({ message: expect.stringContaining('timed out') })
})
