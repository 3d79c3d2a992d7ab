/** Formats an amount as a price: NT$1,500. */
export const ntd = (amount: number) => `NT$${amount.toLocaleString()}`

/** Parses a typed price or quantity and rounds it. Returns null unless the result is above zero. */
export function parsePositiveInteger(text: string): number | null {
  const amount = Math.round(Number(text))
  return Number.isFinite(amount) && amount > 0 ? amount : null
}
