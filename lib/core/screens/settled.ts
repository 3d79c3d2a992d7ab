import { useDebouncedValue } from '@/lib/core/forms/debouncedValue'

/** How long a list must stay unchanged until it counts as settled. */
export const SETTLE_MS = 500

/**
 * Whether a list has been unchanged for a moment. When a row has just left the list, the next one
 * moves up, and somebody who taps quickly would press the wrong row.
 */
export const useIsSettled = (rows: unknown) => useDebouncedValue(rows, SETTLE_MS) === rows
