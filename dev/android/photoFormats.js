const { withMainActivity } = require('expo/config-plugins')

const CREATED = '    super.onCreate(null)\n'

const IMPORTS = `\
import com.bumptech.glide.Glide
import com.bumptech.glide.Registry
import com.bumptech.glide.load.Options
import com.bumptech.glide.load.ResourceDecoder
import com.bumptech.glide.load.engine.Resource
import com.caverock.androidsvg.SVG
import java.io.InputStream
`

const REFUSE = `\
    // Comes after all decoders of photos, and before expo-image's decoder of drawings.
    Glide.get(this).registry
      .append(Registry.BUCKET_BITMAP_DRAWABLE, InputStream::class.java, SVG::class.java, NoDrawings)
`

const NO_DRAWINGS = `
/** Makes vector drawings fail like damaged photos. */
private object NoDrawings : ResourceDecoder<InputStream, SVG> {
  override fun handles(source: InputStream, options: Options) = true

  override fun decode(source: InputStream, width: Int, height: Int, options: Options): Resource<SVG>? {
    source.close() // Otherwise expo-image's decoder would read it next.
    return null
  }
}
`

/**
 * Config plugin that patches MainActivity: a vector drawing that was uploaded as a photo fails like a
 * damaged photo. expo-image would draw it, and a crafted one of a few kilobytes can need more memory
 * than a phone has, which would end the app for everybody who sees it.
 */
module.exports = (config) =>
  withMainActivity(config, (activity) => {
    const { contents } = activity.modResults
    if (contents.includes('NoDrawings')) return activity
    if (!contents.includes(CREATED)) throw new Error('MainActivity has no onCreate to patch')
    activity.modResults.contents =
      contents.replace(/^package .*\n/m, `$&${IMPORTS}`).replace(CREATED, CREATED + REFUSE) +
      NO_DRAWINGS
    return activity
  })
