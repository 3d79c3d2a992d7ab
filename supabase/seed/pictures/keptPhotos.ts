import { createHash } from 'node:crypto'
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'

import type { Photo, PhotoOrder } from './photo'

const ROOT = join(__dirname, '../../../.backend/photos')

/** Changes with every change of the code that takes the photos. */
function version(): string {
  const hash = createHash('md5').update(readFileSync(join(__dirname, '../random.ts')))
  for (const name of readdirSync(__dirname, { recursive: true, encoding: 'utf8' }).sort()) {
    if (name.endsWith('.ts')) hash.update(readFileSync(join(__dirname, name)))
  }
  return hash.digest('hex').slice(0, 12)
}

/** Keeps photos between seedings: most of them change the tables and not the pictures. */
export class KeptPhotos {
  private readonly folder = join(ROOT, version())

  constructor() {
    mkdirSync(ROOT, { recursive: true })
    for (const name of readdirSync(ROOT)) {
      if (!this.folder.endsWith(name)) rmSync(join(ROOT, name), { recursive: true, force: true })
    }
  }

  find(order: PhotoOrder): Photo | undefined {
    const file = this.fileOf(order)
    // The thumbnail is written last.
    if (!existsSync(`${file}_thumb.jpg`)) return undefined
    return { bytes: readFileSync(`${file}.jpg`), thumbnail: readFileSync(`${file}_thumb.jpg`) }
  }

  keep(order: PhotoOrder, { bytes, thumbnail }: Photo): void {
    const file = this.fileOf(order)
    // A seeding of other code may have taken the folder away.
    mkdirSync(this.folder, { recursive: true })
    writeWhole(`${file}.jpg`, bytes)
    writeWhole(`${file}_thumb.jpg`, thumbnail)
  }

  private fileOf({ scene, shot }: PhotoOrder): string {
    return join(this.folder, [...scene, shot].join('-').replaceAll(':', 'x'))
  }
}

/** Other seedings may read and write at the same time. */
function writeWhole(file: string, bytes: Uint8Array) {
  const draft = `${file}.${process.pid}`
  writeFileSync(draft, bytes)
  renameSync(draft, file)
}
