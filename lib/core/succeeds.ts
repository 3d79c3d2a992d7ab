/** Awaits what may fail without ending the rest, and tells whether it worked. */
export const succeeds = (task: Promise<unknown>): Promise<boolean> =>
  task.then(
    () => true,
    () => false,
  )
