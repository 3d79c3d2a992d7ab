import type { Scene, Shape } from './scene'

export interface Photo {
  bytes: Uint8Array
  thumbnail: Uint8Array
}

/** A scene and the number of the shot: each has its own camera and its own turn of the pose. */
export interface PhotoOrder {
  scene: Scene
  shot: number
}

/** The shot that shows the head alone. */
export const PORTRAIT = 99

const LONG_EDGE = 864

/** Width and height in pixels. */
export function sizeOf(shape: Shape = '4:5'): [number, number] {
  const [w, h] = shape.split(':').map(Number) as [number, number]
  return w > h
    ? [LONG_EDGE, Math.round((LONG_EDGE * h) / w)]
    : [Math.round((LONG_EDGE * w) / h), LONG_EDGE]
}
