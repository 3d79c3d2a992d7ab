import type { Queries } from '../../dev/backend/database'

import { HOUSE_ACCOUNTS } from './people'
import { idOf } from './rows'

export const idOfMember = (name: string): string =>
  HOUSE_ACCOUNTS.find((account) => account.name === name)?.id ?? idOf('member', name)

/** Calls a database function in the name of a member, so that the rules for members apply. */
export async function actAs(
  tx: Queries,
  name: string,
  call: string,
  values: unknown[],
): Promise<void> {
  const claims = JSON.stringify({ sub: idOfMember(name), role: 'authenticated', aal: 'aal2' })
  await tx.query(`select set_config('request.jwt.claims', $1, true)`, [claims])
  await tx.query(`select public.${call}`, values)
  await tx.query(`select set_config('request.jwt.claims', '', true)`)
}
