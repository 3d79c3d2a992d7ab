/*
 * Turns each order arriving over the parent process's message channel into a full JPEG and a
 * thumbnail that fits within 512 pixels, then sends both back.
 */
import sharp from 'sharp'

import { takePhoto } from './camera'
import { sizeOf, type Photo, type PhotoOrder } from './photo'

// There is one photographer for each processor.
sharp.concurrency(1)

async function print(order: PhotoOrder): Promise<Photo> {
  const [width, height] = sizeOf(order.scene[4])
  const image = sharp(takePhoto(order, [width, height]), { raw: { width, height, channels: 3 } })
  const [bytes, thumbnail] = await Promise.all([
    image.clone().jpeg({ quality: 72 }).toBuffer(),
    image.clone().resize(512, 512, { fit: 'inside' }).jpeg({ quality: 70 }).toBuffer(),
  ])
  return { bytes, thumbnail }
}

// process.send exists only in a process started with an IPC channel.
process.on('message', async (order: PhotoOrder) => process.send!(await print(order)))
