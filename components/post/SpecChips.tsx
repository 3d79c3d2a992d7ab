import { Text, View } from 'react-native'

import { labelOf } from '@/lib/core/categories/categoryStore'
import { useLiveText } from '@/lib/core/texts/liveText'
import { scaleLabel } from '@/lib/core/texts/options'

interface SpecChipsProps {
  /** An item of the catalog. */
  tag: { category: string | null; scale: string | null; series: string | null }
}

/** Category, scale and series of the figure that a post shows. */
export function SpecChips({ tag: { category, scale, series } }: SpecChipsProps) {
  const categoryName = useLiveText(labelOf)
  const scaleName = useLiveText(scaleLabel)
  return (
    <View className="flex-row flex-wrap gap-1.5">
      {category && (
        <Text
          numberOfLines={1}
          className="max-w-full rounded-md border border-accent bg-accent px-2 py-px text-2xs font-bold text-white"
        >
          {categoryName(category)}
        </Text>
      )}
      {[scale && scaleName(scale), series].map(
        (text, index) =>
          text && (
            <Text
              key={index}
              numberOfLines={1}
              className="max-w-full rounded-md border border-muted/50 px-2 py-px text-2xs font-semibold text-muted"
            >
              {text}
            </Text>
          ),
      )}
    </View>
  )
}
