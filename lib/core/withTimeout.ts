/** Returns the result of a task, or that of `onTimeout` when the task takes longer than `ms`. */
export function withTimeout<Result, Late>(
  task: PromiseLike<Result>,
  ms: number,
  onTimeout: () => Late,
): Promise<Result | Late> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const timeout = new Promise<void>((resolve) => {
    timer = setTimeout(resolve, ms)
  })
  return Promise.race([task, timeout.then(onTimeout)]).finally(() => clearTimeout(timer))
}
