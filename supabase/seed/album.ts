import type { Queries } from '../../dev/backend/database'

import { idOfMember } from './members'
import { sizeOf, takePhotos, type PhotoOrder } from './pictures/photo'
import type { Scene } from './pictures/scene'
import { idOf } from './rows'
import { saveFiles, type StoredFile } from './storedFiles'

interface Wish extends PhotoOrder {
  bucket: string
  path: string
}

/** Collects the pictures that rows name, and takes them all at the end: each scene only once. */
export class Album {
  private readonly wishes: Wish[] = []

  /** The path and size that a picture will have. */
  add(bucket: string, owner: string, scene: Scene, shot = 0) {
    const path = `${idOfMember(owner)}/${shot}_${idOf(bucket, this.wishes.length)}.jpg`
    this.wishes.push({ bucket, path, scene, shot })
    const [width, height] = sizeOf(scene[4])
    return { path, width, height }
  }

  async develop(tx: Queries): Promise<void> {
    const orders = new Map(this.wishes.map((wish) => [keyOf(wish), wish]))
    const photos = await takePhotos([...orders.values()])
    const taken = new Map([...orders.keys()].map((key, i) => [key, photos[i]!]))
    await saveFiles(
      tx,
      this.wishes.flatMap((wish): StoredFile[] => {
        const { bucket, path } = wish
        const { bytes, thumbnail } = taken.get(keyOf(wish))!
        if (bucket !== 'post-images') return [{ bucket, path, bytes }]
        return [
          { bucket, path, bytes },
          { bucket, path: path.replace(/\.jpg$/, '_thumb.jpg'), bytes: thumbnail },
        ]
      }),
    )
  }
}

const keyOf = ({ scene, shot }: PhotoOrder) => `${scene.join(' ')} ${shot}`
