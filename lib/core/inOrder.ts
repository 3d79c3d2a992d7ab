const queues = new Map<string | object, Promise<unknown>>()

/**
 * Runs tasks with the same key one after another, in the order of the calls. A failed task doesn't
 * stop the next one.
 */
export function inOrder<Result>(
  key: string | object,
  task: () => Promise<Result>,
): Promise<Result> {
  const run = (queues.get(key) ?? Promise.resolve()).then(task, task)
  queues.set(key, run)
  const forget = () => {
    if (queues.get(key) === run) queues.delete(key)
  }
  run.then(forget, forget)
  return run
}
