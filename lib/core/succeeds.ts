/** Resolves to whether a task succeeded. Never rejects, so the caller always goes on. */
export const succeeds = (task: Promise<unknown>): Promise<boolean> =>
  task.then(
    () => true,
    () => false,
  )
