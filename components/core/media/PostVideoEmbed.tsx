import { InstagramEmbed, type ReelStatus } from '@/components/core/media/InstagramEmbed'
import { YoutubeEmbed } from '@/components/core/media/YoutubeEmbed'

interface PostVideoEmbedProps {
  /** Anything but "instagram" means YouTube. */
  provider?: string | null
  videoId: string
  width: number
  /** Width over height. */
  aspectRatio: number
  /** Whether the video may load its player. */
  active: boolean
  /** Part of a sensitive post that the reader has not revealed. */
  blurred: boolean
  /** An upright YouTube video. */
  isShort: boolean
  /** Instagram only: called at every step of loading. */
  onStatus?: (status: ReelStatus) => void
  /** Instagram only: opens a link. By default, the system opens it. */
  onExternalLink?: (url: string) => void | Promise<void>
}

/** A post's video in a box of the given shape. */
export function PostVideoEmbed(props: PostVideoEmbedProps) {
  const { provider, isShort, onStatus, onExternalLink, ...video } = props
  return provider === 'instagram' ? (
    <InstagramEmbed {...video} onStatus={onStatus} onExternalLink={onExternalLink} />
  ) : (
    <YoutubeEmbed {...video} isShort={isShort} />
  )
}
