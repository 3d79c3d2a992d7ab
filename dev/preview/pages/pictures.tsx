import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { ScrollView, Text, View } from 'react-native'

import { AlbumPicker } from '@/components/core/AlbumPicker'
import { Button } from '@/components/core/Button'
import { CroppedImage } from '@/components/core/CroppedImage'
import { ImageCropModal } from '@/components/core/ImageCropModal'
import { StorageThumbnail } from '@/components/core/StorageThumbnail'
import type { PickedImage } from '@/lib/core/images/albumPicker'
import { allowOriginal, lockRatioFor, type CropDecision } from '@/lib/core/images/crop'
import { useCropQueue } from '@/lib/core/images/cropQueue'
import { publicUrl } from '@/lib/core/images/imageAddresses'
import { compressAndUploadWithThumb, type UploadedImageRecord } from '@/lib/core/images/imageUpload'
import { usePickDedupe } from '@/lib/core/images/pickDedupe'
import { useSkippedDupToast } from '@/lib/core/images/skippedDupToast'
import { useLatestRef } from '@/lib/core/latestRef'
import { useSessionStore } from '@/lib/core/session/session'
import { userMessage } from '@/lib/core/texts/errors'

type Photo = PickedImage & CropDecision

const MAX_PHOTOS = 9
const CARD = 160

/** Picks photos from the library, crops and uploads them, and shows them as they were stored. */
export default function PicturesPage() {
  const { t } = useTranslation(['compose', 'common'])
  const userId = useSessionStore((state) => state.session?.user.id)
  const [photos, setPhotos] = useState<Photo[]>([])
  const photosRef = useLatestRef(photos)
  const [uploads, setUploads] = useState<(UploadedImageRecord & Pick<Photo, 'crop'>)[]>([])
  const [failure, setFailure] = useState<string>()
  const [isUploading, setUploading] = useState(false)
  const [isPickerOpen, setPickerOpen] = useState(false)

  const crops = useCropQueue()
  const { pickDedupe, picking } = usePickDedupe()
  const reportSkipped = useSkippedDupToast(crops.pendingCount > 0)

  const setAll = (next: Photo[]) => {
    photosRef.current = next
    setPhotos(next)
  }
  const add = (picked: PickedImage[]) =>
    pickDedupe(
      picked,
      () => photosRef.current,
      ({ fresh, skipped }) => {
        reportSkipped(skipped, fresh.length > 0)
        if (!fresh.length) return
        setAll([...photosRef.current, ...fresh])
        crops.startBatch(fresh)
      },
    )
  const decide = (crop: Photo['crop']) => {
    setAll(photos.map((photo) => (photo.uri === crops.current?.uri ? { ...photo, crop } : photo)))
    crops.advance()
  }

  async function upload() {
    if (!userId) return setFailure('Sign in first.')
    setFailure(undefined)
    setUploading(true)
    try {
      for (const { uri, crop, ...size } of photos) {
        const to = { bucket: 'post-images', folder: userId, prefix: String(Date.now()) } as const
        const record = await compressAndUploadWithThumb(uri, to, { size })
        setUploads((list) => [...list, { ...record, crop }])
      }
      setAll([])
    } catch (error) {
      setFailure(userMessage(error))
    }
    setUploading(false)
  }

  const { current, progress } = crops
  const lockRatio = lockRatioFor(
    photos,
    current?.uri,
    (photo) => photo.uri,
    (photo) => photo,
  )
  return (
    <ScrollView className="flex-1 bg-paper" contentContainerClassName="gap-4 p-4">
      <View className="flex-row gap-2">
        <View testID="pick">
          <Button
            label={t('album.sourceTitle')}
            icon="images"
            onPress={() => setPickerOpen(true)}
          />
        </View>
        <Button
          label="Upload"
          variant="secondary"
          onPress={() => void upload()}
          disabled={!photos.length || picking}
          loading={isUploading}
        />
      </View>
      {failure && (
        <Text accessibilityRole="alert" className="text-base text-danger">
          {failure}
        </Text>
      )}
      <View className="flex-row flex-wrap gap-3">
        {photos.map(({ uri, crop, width, height }) => (
          <CroppedImage
            key={uri}
            uri={uri}
            crop={crop ?? null}
            size={CARD}
            imgW={width}
            imgH={height}
          />
        ))}
      </View>
      {uploads.map(({ storage_path, width, height, crop }) => (
        <View key={storage_path} testID="stored" className="flex-row items-center gap-3">
          <CroppedImage
            uri={publicUrl('post-images', storage_path)}
            crop={crop ?? null}
            size={CARD}
            imgW={width}
            imgH={height}
          />
          <StorageThumbnail
            bucket="post-images"
            path={storage_path}
            style={{ width: 72, height: 72 }}
          />
          <Text className="text-sm text-muted">{`${width} × ${height}`}</Text>
        </View>
      ))}

      <AlbumPicker
        visible={isPickerOpen}
        max={MAX_PHOTOS - photos.length}
        onPicked={add}
        onClose={() => setPickerOpen(false)}
        showCameraTile={false}
      />
      <ImageCropModal
        uri={current?.uri}
        srcWidth={current?.width ?? 0}
        srcHeight={current?.height ?? 0}
        title={progress && progress.total > 1 ? t('crop.progress', progress) : t('crop.title')}
        hint={t('crop.hint')}
        lockRatio={lockRatio}
        allowOriginal={!lockRatio && allowOriginal(current?.width, current?.height)}
        onDone={decide}
        onCancel={() => {
          setAll(photos.filter((photo) => photo.uri !== current?.uri))
          crops.advance()
        }}
        onExit={
          crops.pendingCount > 1
            ? () => {
                setAll(photos.filter((photo) => !crops.remainingUris.includes(photo.uri)))
                crops.clear()
              }
            : undefined
        }
      />
    </ScrollView>
  )
}
