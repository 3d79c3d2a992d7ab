import { useLayoutEffect, useRef, type RefObject } from 'react'

/** The latest value, for work that ends after its render. Callers may also set it themselves. */
export function useLatestRef<Value>(value: Value): RefObject<Value> {
  const ref = useRef(value)
  useLayoutEffect(() => {
    ref.current = value
  }, [value])
  return ref
}
