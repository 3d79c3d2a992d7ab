import { View, type LayoutChangeEvent, type ViewProps } from 'react-native'

/** The place of a row. A row may tell its size right after it has left, which the list takes for a fault. */
export function RowCell({ onLayout, ...cell }: ViewProps) {
  const report = (event: LayoutChangeEvent) => {
    try {
      onLayout?.(event)
    } catch {
      // The list has measured the rows that are left.
    }
  }
  return <View {...cell} onLayout={report} />
}
