import { Image } from 'expo-image'
import { View } from 'react-native'

import { Icon } from '@/components/core/Icon'
import { StorageThumbnail } from '@/components/core/StorageThumbnail'
import { useFailedPath } from '@/lib/core/images/failedPicture'
import { publicUrl, type PublicBucket } from '@/lib/core/images/imageAddresses'

interface StoredPhotoProps {
  bucket: PublicBucket
  /** Without a path, a tinted square is shown. */
  path: string | null | undefined
  /** Width and height in points. By default, the square is as wide as its parent. */
  size?: number
  /** For photos of sensitive posts. */
  blurred?: boolean
  /** Rounds the corners. */
  className?: string
}

/** The square picture of a list row or a card. */
export function StoredPhoto({
  bucket,
  path,
  size,
  blurred = false,
  className = 'rounded-lg',
}: StoredPhotoProps) {
  const [failedPath, setFailedPath] = useFailedPath()
  const photo = {
    recyclingKey: path,
    contentFit: 'cover',
    transition: 100,
    style: FILL,
    blurRadius: blurred ? 20 : 0,
  } as const
  return (
    <View
      style={size === undefined ? SQUARE : { width: size, height: size }}
      className={`items-center justify-center overflow-hidden bg-accent/10 ${className}`}
    >
      {!path || path === failedPath ? (
        <Icon
          name="image-outline"
          size={Math.min(32, (size ?? 96) / 3)}
          className="text-accent/50"
        />
      ) : bucket === 'post-images' ? (
        <StorageThumbnail {...photo} bucket={bucket} path={path} />
      ) : (
        <Image {...photo} source={publicUrl(bucket, path)} onError={() => setFailedPath(path)} />
      )}
    </View>
  )
}

const SQUARE = { width: '100%', aspectRatio: 1 } as const
const FILL = { width: '100%', height: '100%' } as const
