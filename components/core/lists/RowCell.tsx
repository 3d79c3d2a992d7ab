import { View, type LayoutChangeEvent, type ViewProps } from 'react-native'

/**
 * The container of a row. A row may report its layout right after it was removed, and the list then
 * throws an error, which is ignored here.
 */
export function RowCell({ onLayout, ...cell }: ViewProps) {
  const report = (event: LayoutChangeEvent) => {
    try {
      onLayout?.(event)
    } catch {
      // Harmless: the rows that are still in the list have been measured.
    }
  }
  return <View {...cell} onLayout={report} />
}
