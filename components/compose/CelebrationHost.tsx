import { useRouter } from 'expo-router'
import { lazy, Suspense } from 'react'
import { View } from 'react-native'

import { finishCelebration, useCelebrations } from '@/lib/compose/celebrations'
import { openCrossPostSheet, useCrossPostSheet } from '@/lib/post/crossPostSheet'

// Most starts of the app have nothing to celebrate.
const PostCelebrationCard = lazy(async () => ({
  default: (await import('@/components/compose/PostCelebrationCard')).PostCelebrationCard,
}))
const BadgeCelebrationCard = lazy(async () => ({
  default: (await import('@/components/profile/BadgeCelebrationCard')).BadgeCelebrationCard,
}))

/** Shows celebrations over every screen, one at a time, and none over the sheet for sharing. */
export function CelebrationHost() {
  const router = useRouter()
  const shown = useCelebrations(({ queue }) => queue[0])
  const isSharing = useCrossPostSheet((sheet) => sheet.shown !== null)
  if (!shown || isSharing) return null
  const finish = () => finishCelebration(shown.id)
  return (
    <View style={{ position: 'absolute', inset: 0, zIndex: 50 }} pointerEvents="box-none">
      <Suspense>
        {shown.kind === 'post' ? (
          <PostCelebrationCard
            key={shown.id}
            celebration={shown}
            onDone={finish}
            onCrossPost={() => {
              if (shown.crossPost) openCrossPostSheet(shown.crossPost, 'post_publish')
              finish()
            }}
          />
        ) : (
          <BadgeCelebrationCard
            key={shown.id}
            badges={shown.badges}
            onClose={finish}
            onViewWall={() => {
              finish()
              router.push('/profile/badges')
            }}
          />
        )}
      </Suspense>
    </View>
  )
}
