import { type Queries } from '../database'
import { type ReadNode } from './readPlan'
import { ReadSql, type Source } from './readSql'
import { type RestRequest } from './response'
import { Parameters } from './sql'

// Above this number of rows, `count=estimated` returns an estimate. If responses have a row limit,
// that limit is used instead.
const ENOUGH_TO_ESTIMATE = 1000

interface Plan {
  Plan: { Plans?: { 'Plan Rows': number }[]; 'Plan Rows': number }
}

/** The total for `count=planned` and `count=estimated`, otherwise undefined. */
export async function countRows(
  { preferences, maxRows = ENOUGH_TO_ESTIMATE }: RestRequest,
  tx: Queries,
  node: ReadNode,
  source: Source,
): Promise<number | undefined> {
  if (preferences.count !== 'planned' && preferences.count !== 'estimated') return undefined
  const parameters = new Parameters()
  const { counted, total } = new ReadSql(parameters).page(
    { ...node, scope: { conditions: node.scope.conditions, order: [] } },
    source,
  )
  const explained = await tx.query<{ 'QUERY PLAN': [Plan] }>(
    `explain (format json) ${counted}`,
    parameters.values,
  )
  const planned = explained.rows[0]?.['QUERY PLAN'][0].Plan['Plan Rows'] ?? 0
  if (preferences.count === 'planned' || planned > maxRows) return planned
  // Few enough to count them.
  const exact = await tx.query<{ count: number }>(total, parameters.values)
  return exact.rows[0]?.count
}
