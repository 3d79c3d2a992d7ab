import { Image } from 'expo-image'
import { useState } from 'react'
import { PixelRatio } from 'react-native'
import Svg, { Circle, Defs, LinearGradient, Path, Stop } from 'react-native-svg'

import { getBadgeArtwork } from '@/lib/profile/badgeArtwork'
import { badgeVectorSpec } from '@/lib/profile/badges'

interface BadgeIconProps {
  code: string
  /** The name of its icon in the badge catalog, for badges without artwork. */
  icon: string | null | undefined
  tier?: number | null
  /** In points. */
  size?: number
  /** Hides the artwork: for a secret badge that wasn't earned. */
  concealed?: boolean
}

export function BadgeIcon({ code, icon, tier, size = 52, concealed = false }: BadgeIconProps) {
  const badge = { code, icon, tier: tier ?? 1, size }
  const artwork = concealed ? null : getBadgeArtwork(code, badge.tier, size, PixelRatio.get())
  const [failed, setFailed] = useState<number>()
  if (!artwork || artwork.source === failed) return <VectorBadge {...badge} />
  return (
    <Image
      source={artwork.source}
      recyclingKey={`${artwork.code}:${artwork.pixels}`}
      style={{ width: size, height: size }}
      contentFit="contain"
      cachePolicy="memory-disk"
      accessible={false}
      onError={() => setFailed(artwork.source)}
    />
  )
}

const GLYPH_PART = 0.42

function VectorBadge({ code, icon, tier, size }: Required<Omit<BadgeIconProps, 'concealed'>>) {
  const { glyphPath, color, grad } = badgeVectorSpec(code, icon, tier ?? 1)
  const middle = { cx: size / 2, cy: size / 2 }
  const radius = size / 2 - 2
  const glyphSize = Math.round(size * GLYPH_PART)
  const glyphEdge = (size - glyphSize) / 2
  return (
    <Svg width={size} height={size}>
      {grad ? (
        <>
          <Defs>
            <LinearGradient id={`bg-${code}`} x1="0" y1="0" x2="1" y2="1">
              <Stop offset="0" stopColor={grad[0]} />
              <Stop offset="1" stopColor={grad[1]} />
            </LinearGradient>
          </Defs>
          <Circle {...middle} r={radius + 1.5} fill="none" stroke={grad[1]} strokeOpacity={0.5} />
          <Circle
            {...middle}
            r={radius - 1}
            fill={color}
            fillOpacity={0.14}
            stroke={`url(#bg-${code})`}
            strokeWidth={3}
          />
        </>
      ) : (
        <Circle
          {...middle}
          r={radius}
          fill={color}
          fillOpacity={0.12}
          stroke={color}
          strokeWidth={2.3}
        />
      )}
      <Path
        d={glyphPath}
        fill={color}
        transform={`translate(${glyphEdge} ${glyphEdge}) scale(${glyphSize / 24})`}
      />
    </Svg>
  )
}
