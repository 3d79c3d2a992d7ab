import { router } from 'expo-router'
import { Alert } from 'react-native'

import * as publicReads from '@/lib/core/backend/publicReads'
import * as session from '@/lib/core/session/session'
import { goMention, splitMentions } from '@/lib/post/mentions'

const mockRequest = jest.fn<Promise<Response>, [unknown]>()
jest.mock('@/lib/core/backend/supabase', () => ({
  supabase: jest
    .requireActual<typeof import('@supabase/supabase-js')>('@supabase/supabase-js')
    .createClient('http://backend', 'key', {
      auth: { persistSession: false },
      global: { fetch: (address: unknown) => mockRequest(address) },
    }),
}))

const long = 'a'.repeat(20)

test.each([
  ['@mika', ['[mika]']],
  ['hi\n@mika!', ['hi\n', '[mika]', '!']],
  ['謝謝　@mika\u00a0@yuki_1', ['謝謝　', '[mika]', '\u00a0', '[yuki_1]']],
  ['me@mika.tw', ['me@mika.tw']],
  ['@ab ＠mika @Mika', ['@ab ＠mika @Mika']],
  [`@${long}bbbbb`, [`[${long}]`, 'bbbbb']],
  ['@mikaSAN', ['[mika]', 'SAN']],
  ['@mika@yuki', ['[mika]', '@yuki']],
  ['', []],
])('finds the mentions in %j', (text, expected) => {
  const runs = splitMentions(text)
  expect(runs.map((run) => (run.username ? `[${run.username}]` : run.text))).toEqual(expected)
  expect(runs.map((run) => run.text).join('')).toBe(text)
})

describe('a tapped mention', () => {
  const push = jest.spyOn(router, 'push').mockImplementation()
  const alert = jest.spyOn(Alert, 'alert').mockImplementation()
  const lookUp = jest.spyOn(publicReads, 'fetchPublicWebProfile')
  const readAs = (isGuestReader: boolean, isMemberReady = false) =>
    jest
      .spyOn(session, 'getGuestMode')
      .mockReturnValue({ isGuestReader, isMemberReady, memberUid: undefined })
  beforeEach(() => jest.clearAllMocks())

  test("opens the member's profile", async () => {
    readAs(true)
    lookUp.mockResolvedValue({ profile: { id: 'm1' }, links: [] } as never)
    await goMention('mika')
    expect(lookUp).toHaveBeenCalledWith(null, 'mika')
    expect(push).toHaveBeenCalledWith({ pathname: '/user/[id]', params: { id: 'm1' } })
    expect(alert).not.toHaveBeenCalled()
  })

  test('is looked up by its exact name for members', async () => {
    readAs(false, true)
    const headers = { get: () => null }
    const answer = { ok: true, status: 200, headers, text: async () => '[{"id":"m2"}]' }
    mockRequest.mockResolvedValue(answer as unknown as Response)
    await goMention('mika_1')
    expect(mockRequest.mock.calls[0]![0]).toContain('/profiles?select=id&username=eq.mika_1&')
    expect(push).toHaveBeenCalledWith({ pathname: '/user/[id]', params: { id: 'm2' } })
  })

  test.each([
    ['nobody has that name', () => lookUp.mockResolvedValue(null)],
    ['the device is offline', () => lookUp.mockRejectedValue(new Error('Network request failed'))],
  ])('says that the member was not found when %s', async (_why, fail) => {
    readAs(true)
    fail()
    await goMention('ghost')
    expect(push).not.toHaveBeenCalled()
    expect(alert).toHaveBeenCalledWith('找不到這位玩家', '@ghost 不存在或已改名。')
  })

  test('does nothing while it is unknown whether somebody is signed in', async () => {
    readAs(false)
    await goMention('mika')
    expect(lookUp).not.toHaveBeenCalled()
    expect(alert).not.toHaveBeenCalled()
  })
})
