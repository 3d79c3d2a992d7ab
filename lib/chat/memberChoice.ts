import { useState } from 'react'

/** Members picked one by one, in the order of the taps. */
export function useMemberChoice() {
  const [chosen, setChosen] = useState<ReadonlySet<string>>(new Set())
  const toggle = (id: string) =>
    setChosen((ids) =>
      ids.has(id) ? new Set([...ids].filter((other) => other !== id)) : new Set([...ids, id]),
    )
  return { chosen, toggle }
}
