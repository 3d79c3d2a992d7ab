import { useState } from 'react'

/** The latest value that was one: what a dialog goes on showing while it slides away. */
export function useShownValue<Value>(value: Value | null | undefined): Value | null {
  const [last, setLast] = useState(value ?? null)
  if (value !== null && value !== undefined && value !== last) setLast(() => value)
  return value ?? last
}
