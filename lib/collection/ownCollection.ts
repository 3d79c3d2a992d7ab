import { useAuthOperation, type AuthOperation } from '@/lib/core/session/authOperation'
import { useSessionStore } from '@/lib/core/session/session'
import { UserFacingError } from '@/lib/core/texts/errors'
import { i18n } from '@/lib/core/texts/i18n'

const sessionChanged = () => new UserFacingError(i18n.t('collection:v2.sessionChanged'))

export const isCollectionOwner = (uid: string) =>
  useSessionStore.getState().session?.user.id === uid

/** Throws unless the collection's owner is signed in: a collection is private. */
export function assertCollectionOwner(uid: string): void {
  if (!isCollectionOwner(uid)) throw sessionChanged()
}

/**
 * Returns a function that runs requests as the owner of a collection. They fail once the member has
 * signed out or the component has unmounted.
 *
 * Call this hook above a component's queries: its effect has to run before they start. The queries
 * must pass their `signal` on. Otherwise, a component that is opened again would wait for the
 * request of the closed one, which fails.
 */
export function useRunAsOwner(uid: string) {
  const begin = useAuthOperation('member')
  return async <Result>(work: (operation: AuthOperation) => Promise<Result>): Promise<Result> => {
    const operation = begin(uid)
    if (!operation) throw sessionChanged()
    const result = await work(operation)
    operation.assertCurrent()
    return result
  }
}
