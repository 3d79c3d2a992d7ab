import { View } from 'react-native'

import { CroppedImage } from '@/components/core/CroppedImage'
import type { ContestCoverRecord } from '@/lib/contests/entries'
import { useContestColors } from '@/lib/contests/look'
import { publicThumbnailUrl, publicUrl } from '@/lib/core/images/imageAddresses'

interface EntryImageProps {
  cover: ContestCoverRecord | null | undefined
  size: number
}

/** The square picture of an entry. */
export function EntryImage({ cover, size }: EntryImageProps) {
  const { c } = useContestColors()
  return (
    <View
      style={{
        width: size,
        height: size,
        borderRadius: 9,
        overflow: 'hidden',
        backgroundColor: c.soft,
      }}
    >
      {cover && (
        <CroppedImage
          uri={publicThumbnailUrl('post-images', cover.path)}
          fallbackUri={publicUrl('post-images', cover.path)}
          crop={cover.crop}
          imgW={cover.width}
          imgH={cover.height}
          size={size}
        />
      )}
    </View>
  )
}
