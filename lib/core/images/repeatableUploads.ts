import { isLostReply, withUploads } from '@/lib/core/images/uploads'

/**
 * `withUploads` for a form that may be sent again: should the reply of an attempt get lost, what it
 * stored is looked for by the attempt's first picture, at once and before the next attempt. Found, it
 * is the answer, and nothing is stored twice. Each open form makes one of these and keeps it.
 */
export function repeatableUploads<Stored>(find: (firstPath: string) => Promise<Stored | null>) {
  let unclearPath: string | undefined
  return async (
    ...[bucket, uid, submit, options]: Parameters<typeof withUploads<Stored>>
  ): Promise<Stored> => {
    const earlier = unclearPath && (await find(unclearPath))
    if (earlier) return earlier
    unclearPath = undefined
    let paths: readonly string[] = []
    try {
      return await withUploads(
        bucket,
        uid,
        (submission) => {
          ;({ paths } = submission)
          return submit(submission)
        },
        options,
      )
    } catch (error) {
      const [firstPath] = paths
      if (!isLostReply(error) || !firstPath) throw error
      // Not there yet doesn't mean that it won't arrive.
      unclearPath = firstPath
      const stored = await find(firstPath).catch(() => null)
      if (stored) return stored
      throw error
    }
  }
}
