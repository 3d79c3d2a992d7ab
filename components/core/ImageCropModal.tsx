import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { Pressable, Text, useWindowDimensions, View } from 'react-native'
import { GestureHandlerRootView } from 'react-native-gesture-handler'
import { useSharedValue } from 'react-native-reanimated'

import { Button } from '@/components/core/Button'
import { CropFrame } from '@/components/core/CropFrame'
import { DarkModal } from '@/components/core/DarkModal'
import { ZoomSlider } from '@/components/core/ZoomSlider'
import type { CropFractions } from '@/lib/core/images/crop'
import { cropInFrame, cropStage, holdPan, ZOOM_MAX } from '@/lib/core/images/cropGeometry'
import { useFreeWidth, useIsDesktop } from '@/lib/core/screens/wideWindow'
import { useInsets } from '@/lib/core/theme'

interface CropDialogProps {
  uri: string
  /** The image's size in pixels, 0 when unknown; no crop can be made then. */
  srcWidth: number
  srcHeight: number
  /** Gets null to keep the whole image. */
  onDone: (crop: CropFractions | null) => void
  /** Called by the cancel button and the system's back button. */
  onCancel: () => void
  /** Fixes the frame's width-to-height ratio. */
  lockRatio?: number
  /** Tells the member why the ratio is fixed, where that isn't obvious. */
  lockReason?: string
  circleMask?: boolean
  title?: string
  hint?: string
  /** Whether the member may keep the whole image. */
  allowOriginal?: boolean
  /** Leaves the dialogs of all remaining images at once, when several are cropped in a row. */
  onExit?: () => void
  cancelLabel?: string
}

interface ImageCropModalProps extends Omit<CropDialogProps, 'uri'> {
  /** The dialog is open while this is set. */
  uri?: string | null
}

/** A full-screen dialog to choose the part of an image that is shown. */
export function ImageCropModal({ uri, ...dialog }: ImageCropModalProps) {
  return (
    <DarkModal visible={!!uri} onRequestClose={dialog.onCancel}>
      <GestureHandlerRootView style={{ flex: 1 }}>
        {/* Every image starts with a fresh choice. */}
        {uri && <CropDialog key={`${dialog.allowOriginal} ${uri}`} uri={uri} {...dialog} />}
      </GestureHandlerRootView>
    </DarkModal>
  )
}

/** In windows below this height (a phone in landscape), the controls leave room for the picture. */
const LOW_WINDOW = 500

/** From this font scale on, a note between two buttons would take a line for every few letters. */
const LARGE_TEXT = 1.3

const RATIOS = [
  { label: '1:1', ratio: 1 },
  { label: '4:5', ratio: 0.8 },
  { label: '1.91:1', ratio: 1.91 },
] as const

function CropDialog({
  uri,
  srcWidth,
  srcHeight,
  onDone,
  onCancel,
  lockRatio,
  lockReason,
  circleMask = false,
  title,
  hint,
  allowOriginal = true,
  onExit,
  cancelLabel,
}: CropDialogProps) {
  const { t } = useTranslation(['compose', 'common'])
  const { height, fontScale } = useWindowDimensions()
  const window = { width: useFreeWidth(), height }
  const insets = useInsets()
  const isWide = useIsDesktop()
  const [areaHeight, setAreaHeight] = useState<number>()
  const [chosenRatio, setChosenRatio] = useState<number | undefined>(allowOriginal ? undefined : 1)
  const zoom = useSharedValue(1)
  const panX = useSharedValue(0)
  const panY = useSharedValue(0)

  const ratio = lockRatio ?? chosenRatio
  const source = { width: srcWidth, height: srcHeight }
  const stage = cropStage(source, window, areaHeight, ratio)
  const { frame, base } = stage

  const choose = (next: number | undefined) => {
    if (next === chosenRatio) return
    setChosenRatio(next)
    zoom.set(1)
    panX.set(0)
    panY.set(0)
  }
  const zoomTo = (next: number) => {
    'worklet'
    zoom.set(next)
    panX.set(holdPan(panX.get(), base.width, frame.width, next))
    panY.set(holdPan(panY.get(), base.height, frame.height, next))
  }
  const confirm = () => {
    if (ratio === undefined) return onDone(null)
    const offset = {
      x: holdPan(panX.get(), base.width, frame.width, zoom.get()),
      y: holdPan(panY.get(), base.height, frame.height, zoom.get()),
    }
    onDone(cropInFrame(source, stage, zoom.get(), offset))
  }

  const isLow = window.height < LOW_WINDOW
  // Large text would leave no room for the picture, and push the buttons off the screen.
  const hasRoomForHints = window.height >= LOW_WINDOW * Math.max(1, fontScale)
  const noteFitsBetweenButtons = isWide || (!onExit && fontScale < LARGE_TEXT)
  return (
    <View
      accessibilityViewIsModal
      className="flex-1 bg-black"
      style={{
        paddingLeft: insets.left,
        paddingRight: insets.right,
        paddingBottom: insets.bottom + 12,
      }}
    >
      {(title || hint) && (
        <View
          pointerEvents="none"
          className={`max-w-column gap-1 self-center px-5 pb-3 ${isLow ? 'mt-3' : 'mt-12'}`}
        >
          {title && (
            <Text accessibilityRole="header" className="text-center text-base font-bold text-white">
              {title}
            </Text>
          )}
          {hint && hasRoomForHints && (
            <Text className="text-center text-xs text-white/80">{hint}</Text>
          )}
        </View>
      )}
      <CropFrame
        uri={uri}
        stage={stage}
        circle={circleMask}
        zoom={zoom}
        panX={panX}
        panY={panY}
        onHeight={setAreaHeight}
      />
      <View className={isLow ? 'flex-row items-center justify-center gap-x-4 pt-2' : 'gap-1 pt-3'}>
        {lockRatio === undefined ? (
          <View
            accessibilityRole="radiogroup"
            className="flex-row flex-wrap justify-center gap-2 px-4"
          >
            {allowOriginal && (
              <RatioChip
                label={t('crop.original')}
                selected={ratio === undefined}
                onPress={() => choose(undefined)}
              />
            )}
            {RATIOS.map((option) => (
              <RatioChip
                key={option.label}
                label={option.label}
                selected={ratio === option.ratio}
                onPress={() => choose(option.ratio)}
              />
            ))}
          </View>
        ) : (
          !!lockReason && <Note text={lockReason} />
        )}
        {/* A fixed height keeps the chips in place when the slider appears or disappears. */}
        <View
          className="items-center justify-center"
          style={{ minHeight: noteFitsBetweenButtons || isLow ? 62 : 80 }}
        >
          {ratio === undefined ? (
            <Note text={t('crop.originalFull')} />
          ) : (
            <>
              <ZoomSlider
                key={ratio}
                zoom={zoom}
                max={ZOOM_MAX}
                width={isLow ? window.width / 3 : window.width - 96}
                label={t('crop.dragZoom')}
                onZoom={zoomTo}
              />
              <Note text={t('crop.dragZoom')} />
              {!noteFitsBetweenButtons && hasRoomForHints && <Note text={t('crop.dragMove')} />}
            </>
          )}
        </View>
      </View>
      <View className="w-full max-w-column flex-row flex-wrap items-end justify-end gap-1 self-center px-3 pt-1">
        {/* These two buttons are stacked where they don't fit beside the main button, and with large
            text they are above it. Without `shrink`: a phone would then ignore `basis`. */}
        <View
          className={`flex-row flex-wrap-reverse items-center ${noteFitsBetweenButtons ? '' : 'min-w-0 grow basis-28'}`}
        >
          <BarButton label={cancelLabel ?? t('common:action.cancel')} onPress={onCancel} />
          {onExit && <BarButton label={t('crop.exit')} onPress={onExit} />}
        </View>
        {noteFitsBetweenButtons && (
          <View className="min-w-0 flex-1 items-center self-center">
            {ratio !== undefined && <Note text={t('crop.dragMove')} />}
          </View>
        )}
        <Button
          label={ratio === undefined ? t('crop.useOriginal') : t('crop.action')}
          onPress={confirm}
        />
      </View>
    </View>
  )
}

function Note({ text }: { text: string }) {
  return <Text className="px-2 text-center text-xs text-white/80">{text}</Text>
}

interface ChoiceProps {
  label: string
  onPress: () => void
}

// Not the shared chips and buttons, which follow the colour scheme: this dialog is always dark.
function RatioChip({ label, selected, onPress }: ChoiceProps & { selected: boolean }) {
  return (
    <Pressable
      accessibilityRole="radio"
      accessibilityLabel={label}
      accessibilityState={{ checked: selected }}
      onPress={onPress}
      className={`min-h-11 justify-center rounded-full border px-4 active:opacity-70 ${
        selected ? 'border-accent bg-accent' : 'border-white/40'
      }`}
    >
      <Text className="text-center text-sm font-semibold text-white">{label}</Text>
    </Pressable>
  )
}

function BarButton({ label, onPress }: ChoiceProps) {
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={label}
      onPress={onPress}
      className="min-h-11 justify-center rounded-full px-3 active:bg-white/15"
    >
      <Text className="text-center text-sm font-semibold text-white">{label}</Text>
    </Pressable>
  )
}
