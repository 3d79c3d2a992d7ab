/** Returns the known name that is most similar to a mistyped one; undefined if none is close. */
export function closestName(name: string, known: Iterable<string>): string | undefined {
  let closest: string | undefined
  // A candidate must differ by less than half the name's length. Names under three letters count
  // as three, which gives 1.5 and still allows one edit.
  let least = Math.max(name.length, 3) / 2
  for (const candidate of known) {
    const distance = editDistance(name.toLowerCase(), candidate.toLowerCase())
    // Strictly less, so the first of equally close candidates wins.
    if (distance < least) {
      least = distance
      closest = candidate
    }
  }
  return closest
}

/**
 * Levenshtein distance, keeping two rows of the table. `nmae` to `name` gives 2, as a swap counts
 * twice.
 */
function editDistance(from: string, to: string): number {
  let previous = Array.from({ length: to.length + 1 }, (_, index) => index)
  for (let row = 1; row <= from.length; row++) {
    const current = [row]
    for (let column = 1; column <= to.length; column++) {
      const replaced = (previous[column - 1] ?? 0) + (from[row - 1] === to[column - 1] ? 0 : 1)
      const removed = (previous[column] ?? 0) + 1
      const added = (current[column - 1] ?? 0) + 1
      current.push(Math.min(replaced, removed, added))
    }
    previous = current
  }
  return previous[to.length] ?? 0
}
