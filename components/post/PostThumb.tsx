import { View } from 'react-native'

import { CroppedImage } from '@/components/core/CroppedImage'
import { Icon } from '@/components/core/Icon'
import { publicThumbnailUrl, publicUrl } from '@/lib/core/images/imageAddresses'
import type { PostCover } from '@/lib/post/postRecords'

interface PostThumbProps {
  post: PostCover
  /** In points. Without `height`, the picture is a square. */
  width: number
  height?: number
  /** Shows a check mark over the picture. */
  selected?: boolean
  className?: string
}

const BLUR = 20
/** In larger tiles, the stored thumbnail would look blurry. */
const THUMBNAIL_MAX = { width: 160, height: 200 }

/** The picture of a post in a grid or a row; sensitive ones are blurred. */
export function PostThumb({
  post: { thumb, crop, isNsfw, ...image },
  width,
  height = width,
  selected = false,
  className = 'rounded-lg',
}: PostThumbProps) {
  const isSmall = width <= THUMBNAIL_MAX.width && height <= THUMBNAIL_MAX.height
  return (
    <View style={{ width, height }} className={`overflow-hidden bg-accent/10 ${className}`}>
      {thumb && (
        <CroppedImage
          uri={(isSmall ? publicThumbnailUrl : publicUrl)('post-images', thumb)}
          fallbackUri={publicUrl('post-images', thumb)}
          crop={width === height ? (crop ?? null) : null}
          size={width}
          aspectRatio={width / height}
          imgW={image.width}
          imgH={image.height}
          blur={isNsfw ? BLUR : 0}
        />
      )}
      {selected && (
        <View className="absolute inset-0 items-center justify-center bg-accent/50">
          <Icon name="checkmark-circle" size={28} className="text-white" />
        </View>
      )}
    </View>
  )
}
