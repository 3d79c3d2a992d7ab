import { Image } from 'expo-image'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { Pressable, Text, View } from 'react-native'

import { Button } from '@/components/core/Button'
import { CroppedImage } from '@/components/core/CroppedImage'
import type { CatalogCoverChoice } from '@/lib/collection/catalogCover'
import { publicUrl } from '@/lib/core/images/imageAddresses'

const HEIGHT = 256

interface CatalogCoverProps {
  /** Whether a picture may still arrive. */
  loading: boolean
  cover: CatalogCoverChoice
  /** Whether the product has no posts; always false for guests, who can't read them. */
  hasNoPosts: boolean
  /** Shown when there is no picture. */
  title: string
  subtitle: string
  onOpenPost: (postId: string) => void
  onInvite: () => void
}

/** The cover at the top of a product's page. */
export function CatalogCover({ loading, cover, ...page }: CatalogCoverProps) {
  return (
    <View style={{ height: HEIGHT }} className="overflow-hidden bg-accent/10">
      {cover.kind === 'official' ? (
        <Image
          source={cover.url}
          cachePolicy="disk"
          contentFit="contain"
          transition={150}
          style={FILL}
        />
      ) : cover.kind === 'post' ? (
        <PostPicture cover={cover} onOpenPost={page.onOpenPost} />
      ) : (
        !loading && <Invitation {...page} />
      )}
    </View>
  )
}

interface PostPictureProps {
  cover: Extract<CatalogCoverChoice, { kind: 'post' }>
  onOpenPost: (postId: string) => void
}

function PostPicture({ cover: { post, borrowedFrom }, onOpenPost }: PostPictureProps) {
  const { t } = useTranslation('catalog', { keyPrefix: 'item' })
  const [width, setWidth] = useState(0)
  const { username, cover } = post
  const by = username && t('coverPhotoBy', { username })
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={[t('coverPostA11y'), by].filter(Boolean).join(', ')}
      onPress={() => onOpenPost(post.postId)}
      onLayout={({ nativeEvent }) => setWidth(nativeEvent.layout.width)}
      className="flex-1 active:opacity-90"
    >
      {width > 0 && cover.thumb && (
        <CroppedImage
          uri={publicUrl('post-images', cover.thumb)}
          crop={cover.crop ?? null}
          size={width}
          aspectRatio={width / HEIGHT}
          imgW={cover.width}
          imgH={cover.height}
          transition={150}
        />
      )}
      <View className="absolute inset-x-0 bottom-0 bg-black/50 px-4 py-2">
        <Text numberOfLines={1} className="text-xs font-semibold text-white">
          {by || t('coverPostA11y')}
        </Text>
        {borrowedFrom && (
          <Text numberOfLines={1} className="text-xs text-white">
            {t('coverOtherVersion', { label: borrowedFrom.versionLabel })}
          </Text>
        )}
      </View>
    </Pressable>
  )
}

function Invitation({
  hasNoPosts,
  title,
  subtitle,
  onInvite,
}: Pick<CatalogCoverProps, 'hasNoPosts' | 'title' | 'subtitle' | 'onInvite'>) {
  const { t } = useTranslation('catalog', { keyPrefix: 'item' })
  return (
    <View className="flex-1 items-center justify-center gap-1 px-6">
      {!!title && (
        <Text numberOfLines={2} className="text-center text-2xl text-ink font-display">
          {title}
        </Text>
      )}
      {!!subtitle && (
        <Text numberOfLines={1} className="text-center text-sm text-muted">
          {subtitle}
        </Text>
      )}
      {hasNoPosts && <Text className="mt-2 text-center text-sm text-muted">{t('coverEmpty')}</Text>}
      <Button
        size="sm"
        variant="secondary"
        label={t('coverInvite')}
        accessibilityLabel={t('coverInviteA11y')}
        onPress={onInvite}
        className="mt-2"
      />
    </View>
  )
}

const FILL = { width: '100%', height: '100%' } as const
