import { Image } from 'expo-image'
import { Text, View } from 'react-native'

import { Icon } from '@/components/core/Icon'
import { avatarColor, firstGrapheme, type AvatarKind } from '@/lib/core/avatarLooks'
import { useFailedPath } from '@/lib/core/images/failedPicture'
import { publicUrl } from '@/lib/core/images/imageAddresses'

interface AvatarProps {
  /** The picture's path in the bucket `avatars`. */
  path?: string | null
  /** The diameter. */
  size: number
  name?: string | null
  /** Picks the colour behind the initial: the member's id. By default, the name. */
  seed?: string | null
  kind?: AvatarKind
  fallbackClassName?: string
  iconColor?: string
}

export function Avatar({
  path,
  size,
  name,
  seed,
  kind = 'user',
  fallbackClassName = 'bg-accent/15',
  iconColor,
}: AvatarProps) {
  const [failedPath, setFailedPath] = useFailedPath()
  const circle = { width: size, height: size, borderRadius: size / 2 }
  const accessibility = {
    // Hidden from screen readers, which read the name beside the avatar.
    importantForAccessibility: 'no-hide-descendants',
    accessibilityRole: 'image',
    accessibilityLabel: (kind !== 'deleted' && name?.trim()) || undefined,
  } as const

  if (path && path !== failedPath) {
    return (
      <Image
        {...accessibility}
        source={publicUrl('avatars', path)}
        // In a list, another member's face must not show while this one loads.
        recyclingKey={path}
        style={[circle, LOADING]}
        contentFit="cover"
        onError={() => setFailedPath(path)}
      />
    )
  }

  const letter = kind === 'user' ? firstGrapheme(name) : null
  if (letter) {
    const fontSize = Math.max(10, Math.round(size * 0.46))
    return (
      <View
        {...accessibility}
        style={[circle, { backgroundColor: avatarColor(seed?.trim() ? seed : name) }]}
        className="items-center justify-center"
      >
        <Text
          numberOfLines={1}
          allowFontScaling={false}
          style={{ color: '#ffffff', fontSize, fontWeight: '700', includeFontPadding: false }}
        >
          {letter}
        </Text>
      </View>
    )
  }

  return (
    <View
      {...accessibility}
      style={circle}
      className={`items-center justify-center ${fallbackClassName}`}
    >
      <Icon
        name={kind === 'group' ? 'people' : 'person'}
        size={Math.max(10, Math.round(size * 0.55))}
        className="text-accent"
        color={iconColor}
      />
    </View>
  )
}

/** Shown while the photo loads. Visible on light and dark backgrounds. */
const LOADING = { backgroundColor: 'rgba(138, 138, 153, 0.22)' } as const
