const { withMainActivity } = require('expo/config-plugins')

const CREATED = '    super.onCreate(null)\n'

const IMPORTS = `\
import android.graphics.Bitmap
import com.bumptech.glide.Glide
import com.bumptech.glide.load.Options
import com.bumptech.glide.load.ResourceDecoder
import com.bumptech.glide.load.engine.Resource
import com.bumptech.glide.load.resource.bitmap.ByteBufferBitmapDecoder
import com.bumptech.glide.load.resource.bitmap.Downsampler
import com.bumptech.glide.load.resource.bitmap.StreamBitmapDecoder
import java.io.InputStream
import java.nio.ByteBuffer
`

const PHOTOS_ONLY = `\
    // The photo decoders come first. After them, no other decoder can read the file.
    Glide.get(this).run {
      val photos = Downsampler(registry.imageHeaderParsers, resources.displayMetrics, bitmapPool, arrayPool)
      registry
        .prepend(InputStream::class.java, Bitmap::class.java, NotAPhoto { it.close() })
        .prepend(InputStream::class.java, Bitmap::class.java, StreamBitmapDecoder(photos, arrayPool))
        .prepend(ByteBuffer::class.java, Bitmap::class.java, NotAPhoto { it.limit(0) })
        .prepend(ByteBuffer::class.java, Bitmap::class.java, ByteBufferBitmapDecoder(photos))
    }
`

const NOT_A_PHOTO = `
/** Makes a file that isn't a photo fail like a damaged one. */
private class NotAPhoto<Data : Any>(private val end: (Data) -> Unit) : ResourceDecoder<Data, Bitmap> {
  override fun handles(source: Data, options: Options) = true

  override fun decode(source: Data, width: Int, height: Int, options: Options): Resource<Bitmap>? {
    end(source)
    return null
  }
}
`

/**
 * Config plugin that patches MainActivity: pictures are shown as photos, which don't move, or fail like
 * damaged photos. expo-image would also play animations and draw vector drawings that were uploaded as
 * photos. A crafted one of a few bytes can end the app for everybody who sees it: an animation without
 * a size, or a drawing that needs more memory than a phone has.
 */
module.exports = (config) =>
  withMainActivity(config, (activity) => {
    const { contents } = activity.modResults
    if (contents.includes('NotAPhoto')) return activity
    if (!contents.includes(CREATED)) throw new Error('MainActivity has no onCreate to patch')
    activity.modResults.contents =
      contents.replace(/^package .*\n/m, `$&${IMPORTS}`).replace(CREATED, CREATED + PHOTOS_ONLY) +
      NOT_A_PHOTO
    return activity
  })
