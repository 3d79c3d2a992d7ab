import { RefreshControl, type RefreshControlProps } from 'react-native'

import { useThemeColors } from '@/lib/core/theme'

/** The spinner that pulling down a list brings, in the app's colours. */
export function Refresher(props: RefreshControlProps) {
  const { accent, surface } = useThemeColors()
  return (
    <RefreshControl
      colors={[accent]}
      tintColor={accent}
      progressBackgroundColor={surface}
      {...props}
    />
  )
}
