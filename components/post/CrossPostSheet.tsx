import { useTranslation } from 'react-i18next'
import { Pressable, Text, View } from 'react-native'

import { Icon, type IconName } from '@/components/core/Icon'
import { Sheet } from '@/components/core/Sheet'
import { useShownValue } from '@/lib/core/screens/shownValue'
import { getCrossPostTargets, type CrossPostTarget } from '@/lib/post/crossPost'
import {
  crossPostFromSheet,
  dismissCrossPostSheet,
  useCrossPostSheet,
} from '@/lib/post/crossPostSheet'

const LOOKS = {
  threads: ['at-outline', 'crossPostThreads', 'crossPostThreadsA11y'],
  facebook: ['logo-facebook', 'crossPostFacebook', 'crossPostFacebookA11y'],
  facebookPhoto: ['image-outline', 'crossPostInstagramPhoto', 'crossPostInstagramPhotoA11y'],
  instagram: ['logo-instagram', 'crossPostInstagram', 'crossPostInstagramA11y'],
  line: ['chatbubble-ellipses-outline', 'crossPostLine', 'crossPostLineA11y'],
  copy: ['copy-outline', 'crossPostCopy', 'crossPostCopyA11y'],
} as const satisfies Record<CrossPostTarget, readonly [IconName, string, string]>

/** Offers to share a just published post on other platforms. Opens over any screen. */
export function CrossPostSheetHost() {
  const { t } = useTranslation('share')
  const shown = useCrossPostSheet((state) => state.shown)
  const last = useShownValue(shown)
  const targets = last ? getCrossPostTargets(last.payload) : []
  // Sharing the photo to Facebook, instead of the link, comes last and looks less prominent.
  const isPhoto = (target: CrossPostTarget) => Number(target === 'facebookPhoto')
  targets.sort((one, other) => isPhoto(one) - isPhoto(other))
  return (
    <Sheet visible={!!shown} onClose={dismissCrossPostSheet} title={t('crossPostTitle')}>
      {last && (
        <View className="gap-3 px-5">
          <Text className="text-sm text-muted">{t('crossPostSubtitle')}</Text>
          {last.status && (
            <Text
              accessibilityLiveRegion="polite"
              className={`text-sm font-bold ${last.status.kind === 'error' ? 'text-danger' : 'text-muted'}`}
            >
              {last.status.message}
            </Text>
          )}
          {last.payload.nsfw && (
            <Text className="text-sm text-muted">{t('crossPostNsfwNote')}</Text>
          )}
          {targets.map((target) => (
            <Target
              key={target}
              target={target}
              tried={last.tried.includes(target)}
              disabled={last.busy}
            />
          ))}
        </View>
      )}
    </Sheet>
  )
}

interface TargetProps {
  target: CrossPostTarget
  tried: boolean
  disabled: boolean
}

function Target({ target, tried, disabled }: TargetProps) {
  const { t } = useTranslation('share')
  const [icon, labelKey, hintKey] = LOOKS[target]
  const hint = t(hintKey)
  const isQuiet = target === 'facebookPhoto'
  const label = isQuiet ? `${t('crossPostFacebook')} · ${t(labelKey)}` : t(labelKey)
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={
        tried ? t('crossPostA11yTried', { label: hint, tried: t('crossPostTried') }) : hint
      }
      accessibilityState={{ disabled }}
      disabled={disabled}
      onPress={() => void crossPostFromSheet(target)}
      className={`min-h-12 flex-row items-center gap-3 px-4 active:opacity-60 ${isQuiet ? 'justify-center' : 'rounded-xl bg-muted/10'} ${disabled ? 'opacity-40' : ''}`}
    >
      <Icon
        name={icon}
        size={isQuiet ? 16 : 20}
        className={isQuiet ? 'text-muted' : 'text-accent'}
      />
      <Text
        className={
          isQuiet ? 'shrink text-xs text-muted' : 'flex-1 text-base font-semibold text-ink'
        }
      >
        {label}
      </Text>
      {tried && <Icon name="checkmark-circle" size={isQuiet ? 16 : 20} className="text-accent" />}
    </Pressable>
  )
}
