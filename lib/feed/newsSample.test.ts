import { loadRandomBotRows } from '@/lib/feed/newsSample'

/** A source of so many candidates, of which some have gone when their rows are read. */
function source(count: number, gone: string[] = []) {
  const all = Array.from({ length: count }, (_, index) => ({ id: String(index).padStart(4, '0') }))
  return {
    fetchCandidatePage: jest.fn(async (afterId?: string) =>
      all.filter(({ id }) => !afterId || id > afterId).slice(0, 500),
    ),
    fetchRows: jest.fn(async (ids: string[]) =>
      all.filter(({ id }) => ids.includes(id) && !gone.includes(id)),
    ),
  }
}

test.each([
  [0, 1, 0],
  [12, 1, 12],
  [500, 2, 30],
  [1100, 3, 30],
])('of %i news posts, %i pages of ids are read and %i posts', async (count, pages, rows) => {
  const news = source(count)
  const sample = await loadRandomBotRows(news)
  expect(news.fetchCandidatePage).toHaveBeenCalledTimes(pages)
  expect(news.fetchRows).toHaveBeenCalledTimes(rows ? 1 : 0)
  expect(new Set(sample.map(({ id }) => id)).size).toBe(rows)
})

test('the rows come in the shuffled order, without those that have gone', async () => {
  const random = () => 0
  const sample = await loadRandomBotRows({ ...source(4, ['0003']), random })
  expect(sample.map(({ id }) => id)).toEqual(['0001', '0002', '0000'])
})
