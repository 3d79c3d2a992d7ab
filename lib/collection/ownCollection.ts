import { type AuthOperation, useAuthOperation } from '@/lib/core/session/authOperation'
import { useSessionStore } from '@/lib/core/session/session'
import { UserFacingError } from '@/lib/core/texts/errors'
import { i18n } from '@/lib/core/texts/i18n'

const sessionChanged = () => new UserFacingError(i18n.t('collection:v2.sessionChanged'))

export const isCollectionOwner = (uid: string) =>
  useSessionStore.getState().session?.user.id === uid

/** A collection is private: nothing of it goes on once somebody else is signed in. */
export function assertCollectionOwner(uid: string): void {
  if (!isCollectionOwner(uid)) throw sessionChanged()
}

/**
 * Gives the function that reads and writes as the owner of a collection. What it is given ends with
 * the sign-in and with the component. It has to stand above the queries of a component, which read as
 * soon as it shows, and they must pass their signal on: whoever opens the same thing again would else
 * wait for the read of the closed one, which fails.
 */
export function useOwnCollection(uid: string) {
  const begin = useAuthOperation('member')
  return async <Result>(work: (operation: AuthOperation) => Promise<Result>): Promise<Result> => {
    const operation = begin(uid)
    if (!operation) throw sessionChanged()
    const result = await work(operation)
    operation.assertCurrent()
    return result
  }
}
