import type { ActionCrop, ImageResult } from 'expo-image-manipulator'

type Side = number | null

/**
 * Edits images with the browser's own decoder, which runs outside the main thread, as on a phone.
 * The package's web version resizes in JavaScript, which blocks the page.
 */
class Context {
  private result: Promise<ImageBitmap> | undefined
  constructor(private readonly uri: string) {}

  resize({ width, height }: { width?: Side; height?: Side }) {
    const size = {
      ...(width && { resizeWidth: Math.round(width) }),
      ...(height && { resizeHeight: Math.round(height) }),
      resizeQuality: 'high' as const,
    }
    const source = this.result ?? this.read()
    this.result = Promise.resolve(source).then((image) => createImageBitmap(image, size))
    return this
  }

  crop({ originX, originY, width, height }: ActionCrop['crop']) {
    this.result = this.decoded().then((image) =>
      createImageBitmap(image, originX, originY, width, height),
    )
    return this
  }

  async renderAsync() {
    return new RenderedImage(await this.decoded())
  }

  release() {}

  private async read() {
    return (await fetch(this.uri)).blob()
  }

  private decoded() {
    return (this.result ??= this.read().then((file) => createImageBitmap(file)))
  }
}

interface SaveOptions {
  format?: string
  compress?: number
  base64?: boolean
}

class RenderedImage {
  constructor(private readonly image: ImageBitmap) {}

  get width() {
    return this.image.width
  }

  get height() {
    return this.image.height
  }

  async saveAsync({ format = SaveFormat.JPEG, compress, base64 }: SaveOptions = {}) {
    const { width, height } = this.image
    const canvas = new OffscreenCanvas(width, height)
    canvas.getContext('2d')?.drawImage(this.image, 0, 0)
    const file = await canvas.convertToBlob({ type: `image/${format}`, quality: compress })
    const saved: ImageResult = { uri: URL.createObjectURL(file), width, height }
    if (base64) saved.base64 = await toBase64(file)
    return saved
  }

  release() {
    this.image.close()
  }
}

function toBase64(file: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(String(reader.result).replace(/^data:[^,]*,/, ''))
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(file)
  })
}

export const SaveFormat = { JPEG: 'jpeg', PNG: 'png', WEBP: 'webp' } as const

export const ImageManipulator = { manipulate: (uri: string) => new Context(uri) }
