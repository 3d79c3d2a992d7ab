import { readFileSync } from 'node:fs'
import { join } from 'node:path'

import type { Queries } from '../../dev/backend/database'

import { idOfMember } from './members'
import { idOf } from './rows'
import { saveFile } from './storedFiles'

const HOUSE_BUCKET = 'house-images'
// The backend puts its own address in place of this one when it starts.
const HOUSE_ADDRESS = `http://127.0.0.1:54321/storage/v1/object/public/${HOUSE_BUCKET}`

/** Collects the photos that rows refer to, and stores them after the rows are written. */
export class Album {
  private readonly prints: { bucket: string; path: string; bytes: Buffer }[] = []

  /**
   * Adds a photo and returns its path and size for the row. `shot` is the number of the photo, from
   * 0, if there are several of the same figure.
   */
  add(bucket: string, owner: string, photo: string, shot = 0) {
    const bytes = readFileSync(join(__dirname, 'photos', `${photo}-${shot + 1}.jpg`))
    const path = `${idOfMember(owner)}/${shot}_${idOf(bucket, this.prints.length)}.jpg`
    this.prints.push({ bucket, path, bytes })
    return { path, ...sizeOf(bytes) }
  }

  /** Adds a photo of the official account and returns its public address. */
  addPublic(photo: string): string {
    return `${HOUSE_ADDRESS}/${this.add(HOUSE_BUCKET, 'tandrelix', photo).path}`
  }

  async store(tx: Queries): Promise<void> {
    await tx.query('insert into storage.buckets (id, name, public) values ($1, $1, true)', [
      HOUSE_BUCKET,
    ])
    for (const { bucket, path, bytes } of this.prints) {
      await saveFile(tx, bucket, path, bytes)
      // The photos are small enough to be their own thumbnails.
      if (bucket === 'post-images') {
        await saveFile(tx, bucket, path.replace(/\.jpg$/, '_thumb.jpg'), bytes)
      }
    }
  }
}

/** Reads width and height from the frame header, the first segment of a JPEG that has them. */
function sizeOf(jpeg: Buffer) {
  let at = 2
  while (jpeg[at + 1] !== 0xc0 && jpeg[at + 1] !== 0xc2) at += 2 + jpeg.readUInt16BE(at + 2)
  return { width: jpeg.readUInt16BE(at + 7), height: jpeg.readUInt16BE(at + 5) }
}
