// A phone may run a newer app than the backend that it talks to.

type Failure = { code?: unknown } | null | undefined

/** Whether the backend has no procedure of the called name and arguments. */
export const isMissingFunctionError = (error: Failure): boolean =>
  error?.code === 'PGRST202' || error?.code === '42883'

/** Whether the backend lacks a column that was read or written. */
export const isMissingColumnError = (error: Failure): boolean =>
  error?.code === 'PGRST204' || error?.code === '42703'
