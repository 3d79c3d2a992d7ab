import { setImageAsync } from 'expo-clipboard'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { PixelRatio, Text, useWindowDimensions, View } from 'react-native'

import { Button } from '@/components/core/Button'
import { Sheet } from '@/components/core/Sheet'
import { Spinner } from '@/components/core/Spinner'
import { BadgeShareCard } from '@/components/profile/BadgeShareCard'
import { WEB_BASE_URL } from '@/lib/core/addresses'
import { shareText } from '@/lib/core/screens/shareLinks'
import { useSessionStore } from '@/lib/core/session/session'
import {
  BADGE_SHARE_CARD_SIZE,
  BADGE_SHARE_URL_LABEL,
  publicDisplayName,
} from '@/lib/profile/badgeCard'
import type { BadgeSummary } from '@/lib/profile/badges'

interface BadgeShareSheetProps {
  badge: BadgeSummary | null
  onClose: () => void
}

/** Shares one of the member's badges as an image or as text. Nothing is posted automatically. */
export function BadgeShareSheet({ badge, onClose }: BadgeShareSheetProps) {
  const { t } = useTranslation('badges')
  // Keeps the badge visible while the sheet slides away.
  const [shown, setShown] = useState(badge)
  if (badge && badge !== shown) setShown(badge)
  return (
    <Sheet visible={!!badge} onClose={onClose} title={t('share.title')}>
      {shown && <ShareBody key={`${shown.code}:${shown.tier}`} badge={shown} />}
    </Sheet>
  )
}

const PREVIEW_MAX = 340

function ShareBody({ badge }: { badge: BadgeSummary }) {
  const { t } = useTranslation(['badges', 'common'])
  const { width } = useWindowDimensions()
  const profile = useSessionStore((state) => state.profile)
  const [png, setPng] = useState<string | null>()
  const [isBusy, setBusy] = useState(false)
  /** The result of the last action. A toast would be hidden behind the sheet. */
  const [outcome, setOutcome] = useState<'imageCopied' | 'failed'>()
  const widest = BADGE_SHARE_CARD_SIZE / PixelRatio.get()
  const size = Math.floor(Math.min(width - 64, PREVIEW_MAX, widest))

  async function run(action: () => Promise<unknown>, success?: 'imageCopied') {
    if (isBusy) return
    setBusy(true)
    setOutcome(undefined)
    try {
      await action()
      setOutcome(success)
    } catch (error) {
      console.warn('[badge share] 分享動作失敗', error)
      setOutcome('failed')
    }
    setBusy(false)
  }
  const message = t('share.message', { badge: badge.name.trim(), url: WEB_BASE_URL })
  return (
    <View className="items-center gap-4 px-5">
      <Text className="self-stretch text-sm text-muted">{t('share.hint')}</Text>
      <View className="overflow-hidden rounded-2xl">
        <BadgeShareCard
          badge={badge}
          size={size}
          onCaptured={setPng}
          content={{
            brand: t('share.brand'),
            heading: t('share.cardHeading'),
            badgeName: badge.name,
            description: badge.description ?? '',
            owner: t('share.cardOwner', {
              name: publicDisplayName(profile, t('common:fallbackUserName')),
            }),
            url: BADGE_SHARE_URL_LABEL,
          }}
        />
      </View>
      <View accessibilityLiveRegion="polite" className="min-h-5 flex-row items-center gap-2">
        {png === undefined && <Spinner />}
        <Text
          className={`text-sm ${png === null || outcome === 'failed' ? 'text-danger' : 'text-muted'}`}
        >
          {outcome
            ? t(`share.${outcome}`)
            : png === null
              ? t('share.prepareFailed')
              : png === undefined && t('share.preparing')}
        </Text>
      </View>
      <View className="gap-2 self-stretch">
        <Button
          icon="copy-outline"
          label={t('share.copyImage')}
          disabled={!png || isBusy}
          onPress={() => void run(() => setImageAsync(png!), 'imageCopied')}
        />
        <Button
          variant="secondary"
          icon="share-social-outline"
          label={t('share.shareText')}
          disabled={isBusy}
          onPress={() => void run(() => shareText(message))}
        />
      </View>
      <Text className="text-center text-xs text-muted">{t('share.androidNote')}</Text>
    </View>
  )
}
