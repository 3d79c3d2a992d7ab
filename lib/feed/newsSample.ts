/** Ids read at once while all news posts are collected. */
export const BOT_CANDIDATE_PAGE_SIZE = 500
const SAMPLE_SIZE = 30

interface NewsSource<Row> {
  /** The next candidates above an id, by id; at most `BOT_CANDIDATE_PAGE_SIZE` of them. */
  fetchCandidatePage: (afterId: string | undefined) => Promise<readonly { id: string }[]>
  fetchRows: (ids: string[]) => Promise<readonly Row[]>
  /** Draws numbers from 0 up to 1. */
  random?: () => number
}

function shuffled<Item>(items: readonly Item[], random: () => number): Item[] {
  const mixed = [...items]
  for (let last = mixed.length - 1; last > 0; last--) {
    const pick = Math.floor(random() * (last + 1))
    ;[mixed[last], mixed[pick]] = [mixed[pick]!, mixed[last]!]
  }
  return mixed
}

/** Some news posts out of all there are, in a random order. */
export async function loadRandomBotRows<Row extends { id: string }>({
  fetchCandidatePage,
  fetchRows,
  random = Math.random,
}: NewsSource<Row>): Promise<Row[]> {
  const candidates: string[] = []
  let page: readonly { id: string }[]
  do {
    page = await fetchCandidatePage(candidates.at(-1))
    candidates.push(...page.map(({ id }) => id))
  } while (page.length >= BOT_CANDIDATE_PAGE_SIZE)

  const ids = shuffled(candidates, random).slice(0, SAMPLE_SIZE)
  if (!ids.length) return []
  const rows = new Map((await fetchRows(ids)).map((row) => [row.id, row]))
  return ids.map((id) => rows.get(id)).filter((row) => row !== undefined)
}
