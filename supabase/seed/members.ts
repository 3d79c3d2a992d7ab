import { HOUSE_ACCOUNTS } from './people'
import { idOf } from './rows'

export const idOfMember = (name: string): string =>
  HOUSE_ACCOUNTS.find((account) => account.name === name)?.id ?? idOf('member', name)
