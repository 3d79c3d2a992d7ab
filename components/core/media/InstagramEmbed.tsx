import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { AppState, Linking, Pressable, ScrollView, Text, View } from 'react-native'

import {
  InstagramReelPrototype,
  type ReelPageStatus,
} from '@/components/core/media/InstagramReelPrototype'
import {
  isInstagramExternalUrl,
  parseInstagramReel,
  reelUrl,
  type InstagramReel,
} from '@/lib/core/media/instagramReels'

/** After this time, a reel that hasn't appeared counts as failed. */
const TIMEOUT_MS = 20_000

export type ReelStatus = ReelPageStatus | 'loading' | 'timeout'

const FAILURES: readonly ReelStatus[] = ['script-error', 'transport-error', 'timeout']

interface ReelHandlers {
  onStatus?: (status: ReelStatus) => void
  onExternalLink?: (url: string) => void | Promise<void>
}

interface InstagramEmbedProps extends ReelHandlers {
  videoId: string
  width: number
  aspectRatio: number
  active: boolean
  blurred: boolean
}

export function InstagramEmbed(props: InstagramEmbedProps) {
  const { videoId, width, aspectRatio, active, blurred, ...handlers } = props
  const { t } = useTranslation('post')
  const isForeground = useForeground()
  const [attempt, setAttempt] = useState(0)
  const size = { width, height: Math.round(width / aspectRatio) }

  const box = 'items-center justify-center bg-paper p-4'
  if (!active || blurred || !isForeground) {
    return (
      <View style={size} className={box}>
        {!blurred && <Text className="text-sm text-ink">{t('video.instagramLabel')}</Text>}
      </View>
    )
  }
  const reel = parseInstagramReel(reelUrl(videoId))
  if (reel?.shortcode !== videoId) {
    return (
      <View style={size} className={box}>
        <Text accessibilityRole="alert" className="text-center text-sm text-ink">
          {t('video.unavailable')}
        </Text>
      </View>
    )
  }
  return (
    <ActiveInstagramEmbed
      key={`${videoId} ${attempt}`}
      reel={reel}
      size={size}
      onRetry={() => setAttempt(attempt + 1)}
      {...handlers}
    />
  )
}

function useForeground(): boolean {
  const [isForeground, setIsForeground] = useState(AppState.currentState === 'active')
  useEffect(() => {
    const subscription = AppState.addEventListener('change', (state) =>
      setIsForeground(state === 'active'),
    )
    return () => subscription.remove()
  }, [])
  return isForeground
}

interface ActiveInstagramEmbedProps extends ReelHandlers {
  reel: InstagramReel
  size: { width: number; height: number }
  onRetry: () => void
}

/** One attempt at showing a reel. */
function ActiveInstagramEmbed(props: ActiveInstagramEmbedProps) {
  const { reel, size, onRetry, onStatus, onExternalLink } = props
  const { t } = useTranslation('post')
  const [status, setStatus] = useState<ReelStatus>('loading')
  const [hasOpenFailed, setHasOpenFailed] = useState(false)

  const report = (next: ReelStatus) => {
    // The script may say that it is ready after its frame has appeared.
    setStatus((last) => (next === 'script-ready' && last === 'embed-frame' ? last : next))
    onStatus?.(next)
  }
  const timeout = useRef<ReturnType<typeof setTimeout>>(undefined)
  const reportTimeout = useEffectEvent(() => report('timeout'))
  useEffect(() => {
    timeout.current = setTimeout(() => reportTimeout(), TIMEOUT_MS)
    return () => clearTimeout(timeout.current)
  }, [])
  const receive = (next: ReelPageStatus) => {
    if (next !== 'script-ready') clearTimeout(timeout.current)
    report(next)
  }

  const openOutside = async (url: string) => {
    if (!isInstagramExternalUrl(url)) return
    setHasOpenFailed(false)
    try {
      await (onExternalLink ? onExternalLink(url) : Linking.openURL(url))
    } catch {
      setHasOpenFailed(true)
    }
  }

  if (hasOpenFailed || FAILURES.includes(status)) {
    return (
      <ReelFailure
        size={size}
        message={hasOpenFailed ? t('video.openFailed') : t('video.unavailable')}
        onRetry={onRetry}
        onOpen={() => void openOutside(reel.url)}
      />
    )
  }
  return (
    <View
      style={size}
      accessibilityLabel={status === 'embed-frame' ? t('video.instagramLabel') : t('video.loading')}
    >
      <InstagramReelPrototype
        reel={reel}
        height={size.height}
        onStatus={receive}
        onExternalLink={(url) => void openOutside(url)}
      />
    </View>
  )
}

interface ReelFailureProps {
  size: { width: number; height: number }
  message: string
  onRetry: () => void
  onOpen: () => void
}

function ReelFailure({ size, message, onRetry, onOpen }: ReelFailureProps) {
  const { t } = useTranslation('post')
  const button =
    'min-h-11 justify-center rounded-xl border border-muted px-3.5 py-2.5 active:opacity-60'
  const text = 'text-center text-sm leading-[22px] text-ink'
  return (
    <ScrollView
      nestedScrollEnabled
      style={{ ...size, flexGrow: 0 }}
      className="bg-paper"
      contentContainerClassName="grow items-center justify-center gap-2 p-3"
    >
      <Text accessibilityRole="alert" className={text}>
        {message}
      </Text>
      <Pressable accessibilityRole="button" onPress={onRetry} className={button}>
        <Text className={text}>{t('video.retry')}</Text>
      </Pressable>
      <Pressable accessibilityRole="link" onPress={onOpen} className={button}>
        <Text className={text}>{t('video.openInstagram')}</Text>
      </Pressable>
    </ScrollView>
  )
}
