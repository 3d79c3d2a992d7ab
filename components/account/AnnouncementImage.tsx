import { Image } from 'expo-image'
import { useState } from 'react'
import { Pressable, useWindowDimensions } from 'react-native'

import { FullscreenImageViewer } from '@/components/core/media/FullscreenImageViewer'

const MOST_HEIGHT = 320
const HEIGHT_BEFORE_LOADED = 180

interface AnnouncementImageProps {
  url: string
  /** What it shows, for screen readers. */
  label: string
  className?: string
}

/** An uncropped picture, as wide as its parent. A tap opens it in full screen. */
export function AnnouncementImage({ url, label, className = '' }: AnnouncementImageProps) {
  const { height: windowHeight } = useWindowDimensions()
  const [width, setWidth] = useState(0)
  const [size, setSize] = useState<{ width: number; height: number }>()
  const [isOpen, setIsOpen] = useState(false)
  const height =
    size && width
      ? Math.min((width * size.height) / size.width, MOST_HEIGHT, windowHeight * 0.35)
      : HEIGHT_BEFORE_LOADED
  return (
    <>
      <Pressable
        accessibilityRole="imagebutton"
        accessibilityLabel={label}
        onLayout={({ nativeEvent }) => setWidth(nativeEvent.layout.width)}
        onPress={() => setIsOpen(true)}
        className={`overflow-hidden bg-paper active:opacity-90 ${className}`}
        style={{ height }}
      >
        <Image
          source={url}
          contentFit={size ? 'contain' : 'cover'}
          onLoad={({ source }) => source.width > 0 && source.height > 0 && setSize(source)}
          style={{ width: '100%', height: '100%' }}
        />
      </Pressable>
      <FullscreenImageViewer
        images={[{ storage_path: url, ...size }]}
        initialIndex={isOpen ? 0 : null}
        onClose={() => setIsOpen(false)}
      />
    </>
  )
}
