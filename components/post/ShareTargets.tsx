import { useTranslation } from 'react-i18next'
import { Pressable, Text, View } from 'react-native'

import { Icon, type IconName } from '@/components/core/Icon'
import { postShareUrl } from '@/lib/core/addresses'
import { copyLink, openPlatformShare, shareExternalUrl } from '@/lib/core/screens/shareLinks'
import { useLiveText } from '@/lib/core/texts/liveText'
import { getCrossPostTargets, runCrossPostAction, type CrossPostTarget } from '@/lib/post/crossPost'
import { crossPostOf, postShareText, type SharePostPayload } from '@/lib/post/postShare'

interface ShareTargetsProps {
  payload: SharePostPayload
  /** Closes the dialog. The action of the pressed button continues after that. */
  onLeave: () => void
}

/** Buttons that share a post outside the app. */
export function ShareTargets({ payload, onLeave }: ShareTargetsProps) {
  const { t } = useTranslation('share')
  const text = useLiveText(postShareText)(payload)
  const link = postShareUrl(payload.postId)
  const crossPost = crossPostOf(payload)
  const offered = getCrossPostTargets(crossPost)

  const closeThen = (action: () => Promise<unknown>) => () => {
    onLeave()
    void action()
  }
  const crossPostTo = (target: CrossPostTarget) =>
    closeThen(() => runCrossPostAction(target, crossPost, 'post_detail'))

  return (
    <View className="mt-2 gap-2 border-t border-line px-4 pt-4">
      <View className="flex-row gap-2">
        <ShareButton
          icon="chatbubble-ellipses-outline"
          label={t('shareLine')}
          hint={t('shareLineA11y')}
          onPress={closeThen(() => openPlatformShare('line', text, link))}
        />
        <ShareButton
          icon="at-outline"
          label={t('shareThreads')}
          hint={t('shareThreadsA11y')}
          onPress={closeThen(() => openPlatformShare('threads', text, link))}
        />
      </View>
      <View className="flex-row gap-2">
        <ShareButton
          icon="link-outline"
          label={t('copyLink')}
          hint={t('copyLinkA11y')}
          onPress={closeThen(() => copyLink(link))}
        />
        <ShareButton
          icon="share-outline"
          label={t('shareOther')}
          hint={t('shareOther')}
          onPress={closeThen(() => shareExternalUrl(text, link).catch(() => {}))}
        />
      </View>
      {(offered.includes('facebook') || offered.includes('instagram')) && (
        <View className="flex-row gap-2">
          {offered.includes('facebook') && (
            <ShareButton
              icon="logo-facebook"
              label={t('crossPostFacebook')}
              hint={t('crossPostFacebookA11y')}
              onPress={crossPostTo('facebook')}
            />
          )}
          {offered.includes('instagram') && (
            <ShareButton
              icon="logo-instagram"
              label={t('crossPostInstagram')}
              hint={t('crossPostInstagramA11y')}
              onPress={crossPostTo('instagram')}
            />
          )}
        </View>
      )}
      <View className="flex-row">
        <ShareButton
          icon="copy-outline"
          label={t('crossPostCopy')}
          hint={t('crossPostCopyA11y')}
          onPress={crossPostTo('copy')}
        />
      </View>
      {offered.includes('facebookPhoto') && (
        <Pressable
          accessibilityRole="button"
          accessibilityLabel={t('crossPostInstagramPhotoA11y')}
          onPress={crossPostTo('facebookPhoto')}
          className="min-h-11 flex-row items-center justify-center gap-1.5 active:opacity-60"
        >
          <Icon name="image-outline" size={16} className="text-muted" />
          <Text className="shrink text-xs text-muted">
            {`${t('crossPostFacebook')} · ${t('crossPostInstagramPhoto')}`}
          </Text>
        </Pressable>
      )}
    </View>
  )
}

interface ShareButtonProps {
  icon: IconName
  label: string
  /** What it does, for screen readers. */
  hint: string
  onPress: () => void
}

function ShareButton({ icon, label, hint, onPress }: ShareButtonProps) {
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={hint}
      onPress={onPress}
      className="min-h-12 flex-1 flex-row items-center justify-center gap-2 rounded-xl bg-muted/10 px-3 py-2 active:opacity-60"
    >
      <Icon name={icon} size={20} className="text-accent" />
      <Text className="shrink text-sm font-semibold text-ink">{label}</Text>
    </Pressable>
  )
}
