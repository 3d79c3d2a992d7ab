import { Image } from 'expo-image'
import { useTranslation } from 'react-i18next'
import { Pressable, Text, View } from 'react-native'

import { Icon } from '@/components/core/Icon'
import { Spinner } from '@/components/core/Spinner'
import type { CollectionPhoto } from '@/lib/collection/covers'
import type { CatalogModel } from '@/lib/core/categories/catalogSearch'
import { useFailedPath } from '@/lib/core/images/failedPicture'

interface CollectionCoverProps {
  item: { id: string; catalog_items: CatalogModel | null }
  /** The member's own picture of it, from `useCollectionPhoto`. */
  photo: CollectionPhoto
}

/** An item's picture, as wide as its parent: the member's own, else the catalog's. */
export function CollectionCover({ item, photo }: CollectionCoverProps) {
  const { t } = useTranslation('collection', { keyPrefix: 'v2' })
  const [failedOwn, setFailedOwn] = useFailedPath()
  const [failedCatalog, setFailedCatalog] = useFailedPath()
  const catalog = item.catalog_items?.official_image_url
  const own = photo.url !== failedOwn ? photo.url : undefined
  const url = own ?? (photo.isLoading || catalog === failedCatalog ? undefined : catalog)
  const hasFailed = photo.hasFailed || (!!photo.url && !own)
  return (
    <View className="aspect-square w-full items-center justify-center overflow-hidden rounded-2xl bg-accent/10">
      {url ? (
        <Image
          // The signed URL changes when it is renewed, so the picture is cached under its path.
          source={own ? { uri: url, cacheKey: `collection-photo:${photo.path}` } : url}
          cachePolicy="disk"
          recyclingKey={`${item.id}:${own ? photo.path : url}`}
          contentFit={own ? 'cover' : 'contain'}
          transition={100}
          onError={() => (own ? setFailedOwn : setFailedCatalog)(url)}
          style={FILL}
        />
      ) : photo.isLoading ? (
        <View accessibilityLabel={t('photoLoading')}>
          <Spinner />
        </View>
      ) : (
        <View className="items-center gap-1 px-2">
          <Icon name="cube-outline" size={28} className="text-accent/50" />
          <Text className="text-center text-xs text-muted">
            {photo.path ? t('photoUnavailable') : t('noCover')}
          </Text>
        </View>
      )}
      {hasFailed && (
        <Pressable
          accessibilityRole="button"
          accessibilityLabel={t('retryPhoto')}
          onPress={() => {
            setFailedOwn(undefined)
            setFailedCatalog(undefined)
            photo.retry()
          }}
          className="absolute inset-x-0 bottom-0 min-h-11 justify-center bg-black/60 px-2 py-1.5 active:opacity-80"
        >
          <Text className="text-center text-xs font-semibold text-white">{t('retryPhoto')}</Text>
        </Pressable>
      )}
    </View>
  )
}

const FILL = { width: '100%', height: '100%' } as const
