import { Image } from 'expo-image'
import { Text, View, type StyleProp, type ViewStyle } from 'react-native'

import type { ContestRecord } from '@/lib/contests/contests'
import {
  contestCoverUri,
  contestFontFamily,
  fallbackTone,
  monogram,
  useContestColors,
} from '@/lib/contests/look'
import { useFailedPath } from '@/lib/core/images/failedPicture'

interface ContestArtProps {
  contest: Pick<ContestRecord, 'id' | 'cover_path'>
  name?: string
  /** The font size of the letter on a drawn cover. */
  glyphSize?: number
  /** Has to set the size of the cover. */
  style?: StyleProp<ViewStyle>
}

/** Keeps the heads of the figures visible when the box is wider than the picture. */
const UPPER_PART = { left: '50%', top: '20%' } as const

/** A contest's cover, or a drawn one in colours that depend on the contest's id. */
export function ContestArt({ contest, name = '', glyphSize = 64, style }: ContestArtProps) {
  const { c, tone } = useContestColors()
  const uri = contestCoverUri(contest)
  const [failedUri, setFailedUri] = useFailedPath()
  if (uri && uri !== failedUri) {
    return (
      <View style={[CLIP, { backgroundColor: c.artBg }, style]}>
        <Image
          source={uri}
          style={{ width: '100%', height: '100%' }}
          contentFit="cover"
          contentPosition={UPPER_PART}
          transition={150}
          accessibilityLabel={name || undefined}
          onError={() => setFailedUri(uri)}
        />
      </View>
    )
  }
  const colors = tone(fallbackTone(contest.id))
  const letter = monogram(name)
  return (
    <View
      aria-hidden
      importantForAccessibility="no-hide-descendants"
      style={[CLIP, { backgroundColor: colors.bg }, style]}
    >
      <View style={[DISC, { backgroundColor: colors.c }]} />
      <View style={[BAND, { backgroundColor: colors.b }]} />
      {!!letter && (
        <View style={CENTRE}>
          <Text
            allowFontScaling={false}
            style={{
              color: colors.b,
              opacity: 0.8,
              fontSize: glyphSize,
              fontFamily: contestFontFamily(letter),
            }}
          >
            {letter}
          </Text>
        </View>
      )}
    </View>
  )
}

const CLIP = { overflow: 'hidden' } as const
const DISC = {
  position: 'absolute',
  top: '13%',
  right: '8%',
  width: '65%',
  aspectRatio: 1,
  borderRadius: 999,
  opacity: 0.55,
} as const
const BAND = {
  position: 'absolute',
  left: '-10%',
  right: '-10%',
  bottom: '-33%',
  height: '62%',
  opacity: 0.2,
  transform: [{ rotate: '-12deg' }],
} as const
const CENTRE = {
  position: 'absolute',
  top: 0,
  right: 0,
  bottom: 0,
  left: 0,
  alignItems: 'center',
  justifyContent: 'center',
} as const
