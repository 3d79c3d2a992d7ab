import type { Queries } from '../../dev/backend/database'

import { idOfMember } from './members'
import { Darkroom } from './pictures/darkroom'
import { sizeOf, type Photo, type PhotoOrder } from './pictures/photo'
import type { Scene } from './pictures/scene'
import { idOf } from './rows'
import { saveFile } from './storedFiles'

interface Place {
  bucket: string
  path: string
}

/** Has the pictures taken that rows name, each only once, and stores them at the end. */
export class Album {
  private readonly darkroom = new Darkroom()
  private readonly photos = new Map<string, { photo: Promise<Photo>; places: Place[] }>()
  private count = 0

  /** The path and size that a picture will have. */
  add(bucket: string, owner: string, scene: Scene, shot = 0) {
    const path = `${idOfMember(owner)}/${shot}_${idOf(bucket, this.count++)}.jpg`
    const key = keyOf({ scene, shot })
    const taken = this.photos.get(key) ?? { photo: this.darkroom.take({ scene, shot }), places: [] }
    taken.places.push({ bucket, path })
    this.photos.set(key, taken)
    const [width, height] = sizeOf(scene[4])
    return { path, width, height }
  }

  async store(tx: Queries): Promise<void> {
    for (const { photo, places } of this.photos.values()) {
      const { bytes, thumbnail } = await photo
      for (const { bucket, path } of places) {
        await saveFile(tx, bucket, path, bucket === 'avatars' ? thumbnail : bytes)
        if (bucket === 'post-images') {
          await saveFile(tx, bucket, path.replace(/\.jpg$/, '_thumb.jpg'), thumbnail)
        }
      }
    }
    this.darkroom.close()
  }
}

const keyOf = ({ scene, shot }: PhotoOrder) => `${scene.join(' ')} ${shot}`
