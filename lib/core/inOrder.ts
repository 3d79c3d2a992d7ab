const queues = new Map<string | object, Promise<unknown>>()

/** Runs tasks of one key one after another, in the order of the calls; a failed one holds up none. */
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
