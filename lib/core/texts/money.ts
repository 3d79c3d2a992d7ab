/** An amount as prices show it: NT$1,500. */
export const ntd = (amount: number) => `NT$${amount.toLocaleString()}`

/** A typed price or quantity: rounded, and null unless it is more than nothing. */
export function wholeNumber(text: string): number | null {
  const amount = Math.round(Number(text))
  return Number.isFinite(amount) && amount > 0 ? amount : null
}
