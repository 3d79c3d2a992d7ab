const reply = (code?: string) => ({ data: null, error: code ? { code } : null })

function start() {
  jest.resetModules()
  return jest.requireActual<typeof import('@/lib/core/backend/translatedColumns')>(
    './translatedColumns',
  )
}

test.each(['42703', 'PGRST204'])('after %s no read asks for translated columns', async (code) => {
  const { queryWithI18nFallback, i18nColumnsState } = start()
  const build = jest.fn(async (translated: boolean) => reply(translated ? code : undefined))

  expect(await queryWithI18nFallback(build)).toEqual(reply())
  expect(await queryWithI18nFallback(build)).toEqual(reply())
  expect(build.mock.calls).toEqual([[true], [false], [false]])
  expect(i18nColumnsState()).toBe(false)
})

test('any other failure is returned, and leaves open whether the columns exist', async () => {
  const { queryWithI18nFallback, i18nColumnsState } = start()
  expect(await queryWithI18nFallback(async () => reply('42501'))).toEqual(reply('42501'))
  expect(i18nColumnsState()).toBeUndefined()
  await queryWithI18nFallback(async () => reply())
  expect(i18nColumnsState()).toBe(true)
})
