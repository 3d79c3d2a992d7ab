import { normalizeCrop, type CropFractions } from '@/lib/core/images/crop'

export const ZOOM_MAX = 6

interface Box {
  width: number
  height: number
}

/** The sizes in the crop dialog, in points: the frame, and the image at zoom 1. */
export interface CropStage {
  frame: Box
  base: Box
  /** Points per source pixel at zoom 1. */
  scale: number
}

/** The frame takes at most this part of the window's height. */
const FRAME_HEIGHT = 0.62

/** Without a `ratio`, the frame gets the image's aspect ratio and shows all of it. */
export function cropStage(
  source: Box,
  window: Box,
  areaHeight: number | undefined,
  ratio: number | undefined,
): CropStage {
  const isSized = source.width > 0 && source.height > 0
  const frameRatio = ratio ?? (isSized ? source.width / source.height : 1)
  const maxHeight = Math.min(window.height * FRAME_HEIGHT, areaHeight ?? Infinity)
  const height = Math.min(window.width / frameRatio, maxHeight)
  const frame = { width: height * frameRatio, height }

  const fits = [frame.width / source.width, frame.height / source.height]
  const scale = !isSized ? 1 : ratio === undefined ? Math.min(...fits) : Math.max(...fits)
  return { frame, scale, base: { width: source.width * scale, height: source.height * scale } }
}

/** Limits a pan offset, so that the image still covers the frame. */
export function holdPan(offset: number, baseLength: number, frameLength: number, zoom: number) {
  'worklet'
  const limit = Math.max(0, (baseLength * zoom - frameLength) / 2)
  return Math.min(limit, Math.max(-limit, offset))
}

/** What the frame shows of the image; null when the source size is not known. */
export function cropInFrame(
  source: Box,
  { frame, base, scale }: CropStage,
  zoom: number,
  offset: { x: number; y: number },
): CropFractions | null {
  if (!(source.width > 0 && source.height > 0)) return null
  const along = (side: 'width' | 'height', pan: number) => {
    const pointsPerPixel = scale * zoom
    const length = Math.min(frame[side] / pointsPerPixel, source[side])
    const start = ((base[side] * zoom - frame[side]) / 2 - pan) / pointsPerPixel
    return {
      start: Math.min(source[side] - length, Math.max(0, start)) / source[side],
      length: length / source[side],
    }
  }
  const x = along('width', offset.x)
  const y = along('height', offset.y)
  return normalizeCrop({ x: x.start, y: y.start, w: x.length, h: y.length })
}
