/** Whether the backend has no procedure of the called name and arguments. */
export function isMissingFunctionError(error: { code?: unknown } | null | undefined): boolean {
  return error?.code === 'PGRST202' || error?.code === '42883'
}
