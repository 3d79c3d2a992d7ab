import sharp from 'sharp'

import type { Scene, Shape } from './scene'

export interface Photo {
  bytes: Buffer
  thumbnail: Buffer
  width: number
  height: number
}

/** A scene and the number of the shot: each has its own camera and its own turn of the pose. */
export interface PhotoOrder {
  scene: Scene
  shot: number
}

const LONG_EDGE = 1080
const PAINT: Record<string, string> = {
  crimson: '#b3202c',
  navy: '#23395d',
  ivory: '#e9e2d0',
  olive: '#6b7040',
  violet: '#6d4c9f',
  gold: '#d2a03a',
  mint: '#7cc6a4',
  black: '#2a2b30',
  sky: '#6fb3e0',
  rose: '#e08aa0',
  copper: '#a9653a',
  grey: '#8a9098',
}

export function sizeOf(shape: Shape = '4:5'): [number, number] {
  const [w, h] = shape.split(':').map(Number) as [number, number]
  return w > h
    ? [LONG_EDGE, Math.round((LONG_EDGE * h) / w)]
    : [Math.round((LONG_EDGE * w) / h), LONG_EDGE]
}

export async function takePhotos(orders: PhotoOrder[]): Promise<Photo[]> {
  return Promise.all(
    orders.map(async ({ scene, shot }) => {
      const [width, height] = sizeOf(scene[4])
      const paint = PAINT[scene[1]]!
      const turn = (shot % 3) * 40 - 40
      const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="-500 -500 1000 1000" preserveAspectRatio="xMidYMid slice">
        <defs><radialGradient id="b"><stop offset="0" stop-color="#8fa3b8"/><stop offset="1" stop-color="#1b2430"/></radialGradient></defs>
        <rect x="-1000" y="-1000" width="2000" height="2000" fill="url(#b)"/><ellipse cy="330" rx="260" ry="40" fill="#0008"/>
        <g transform="translate(${turn})" fill="${paint}"><circle cy="-220" r="70"/><rect x="-90" y="-150" width="180" height="230" rx="40"/>
        <rect x="-85" y="70" width="70" height="260" rx="25"/><rect x="15" y="70" width="70" height="260" rx="25"/></g></svg>`
      const image = sharp(Buffer.from(svg)).flatten()
      const bytes = await image.jpeg({ quality: 70 }).toBuffer()
      const thumbnail = await sharp(bytes)
        .resize(512, 512, { fit: 'inside' })
        .jpeg({ quality: 70 })
        .toBuffer()
      return { bytes, thumbnail, width, height }
    }),
  )
}
