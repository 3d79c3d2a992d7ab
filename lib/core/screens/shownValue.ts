import { useState } from 'react'

/** Returns the latest value that wasn't null, which a dialog shows until it has slid away. */
export function useShownValue<Value>(value: Value | null | undefined): Value | null {
  const [last, setLast] = useState(value ?? null)
  if (value !== null && value !== undefined && value !== last) setLast(() => value)
  return value ?? last
}
