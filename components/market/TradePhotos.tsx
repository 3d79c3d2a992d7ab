import { useState } from 'react'
import { View } from 'react-native'

import { FullscreenImageViewer } from '@/components/core/media/FullscreenImageViewer'
import { ImageCarousel } from '@/components/core/media/ImageCarousel'
import type { PublicBucket } from '@/lib/core/images/imageAddresses'

interface TradePhotosProps {
  photos: readonly { storage_path: string }[]
  bucket: PublicBucket
}

/** Photos in full width, for the top of a page; a tap opens them in full screen. */
export function TradePhotos({ photos, bucket }: TradePhotosProps) {
  const [open, setOpen] = useState<number | null>(null)
  if (!photos.length) return null
  return (
    <View className="-mx-4 -mt-4">
      <ImageCarousel images={photos} aspectRatio={1} bucket={bucket} onPressImage={setOpen} />
      <FullscreenImageViewer
        images={photos}
        bucket={bucket}
        initialIndex={open}
        onClose={() => setOpen(null)}
      />
    </View>
  )
}
