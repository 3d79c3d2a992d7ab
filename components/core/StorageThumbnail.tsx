import { Image, type ImageProps } from 'expo-image'
import { useState } from 'react'

import { publicThumbnailUrl, publicUrl, type PublicBucket } from '@/lib/core/images/imageAddresses'

interface StorageThumbnailProps extends Omit<ImageProps, 'source'> {
  bucket: PublicBucket
  path: string
}

/** A stored photo for grids and small cards: its thumbnail or, if that fails, the full photo. */
export function StorageThumbnail({ bucket, path, onError, ...image }: StorageThumbnailProps) {
  const thumbnail = publicThumbnailUrl(bucket, path)
  const [failed, setFailed] = useState<string>()
  return (
    <Image
      {...image}
      recyclingKey={path}
      source={failed === thumbnail ? publicUrl(bucket, path) : thumbnail}
      onError={(event) => {
        setFailed(thumbnail)
        onError?.(event)
      }}
    />
  )
}
