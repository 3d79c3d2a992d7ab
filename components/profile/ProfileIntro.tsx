import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { Linking, Pressable, Text, View } from 'react-native'

import { Button } from '@/components/core/Button'
import { Icon } from '@/components/core/Icon'
import { GuideCard } from '@/components/feed/GuideCard'
import { labelOf } from '@/lib/core/categories/categoryStore'
import { useLiveText } from '@/lib/core/texts/liveText'
import { countyLabel } from '@/lib/core/texts/options'
import { toast } from '@/lib/core/toast'
import { isSafeProfileLinkUrl, type LinkProvider, type ProfileLink } from '@/lib/profile/links'
import type { MemberProfile } from '@/lib/profile/memberProfile'
import { useSetupGuide } from '@/lib/profile/setupGuide'

const BIO_MAX_LINES = 5

/** The member's bio. A long one expands on a tap. Needs the text as `key`, to measure it again. */
export function CollapsibleBio({ bio }: { bio: string }) {
  const [isLong, setLong] = useState<boolean>()
  const [isExpanded, setExpanded] = useState(false)
  return (
    <View className="gap-1">
      <Text
        numberOfLines={isLong && !isExpanded ? BIO_MAX_LINES : undefined}
        onTextLayout={({ nativeEvent }) =>
          setLong((known) => known ?? nativeEvent.lines.length > BIO_MAX_LINES)
        }
        className="text-sm text-white/90"
      >
        {bio}
      </Text>
      {isLong && <MoreLink isExpanded={isExpanded} onPress={() => setExpanded(!isExpanded)} />}
    </View>
  )
}

interface MoreLinkProps {
  isExpanded: boolean
  /** The label while the text is collapsed. */
  label?: string
  onPress: () => void
}

function MoreLink({ isExpanded, label, onPress }: MoreLinkProps) {
  const { t } = useTranslation('profile')
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityState={{ expanded: isExpanded }}
      hitSlop={10}
      onPress={onPress}
      className="self-start active:opacity-60"
    >
      <Text className="text-xs font-bold text-white/70">
        {isExpanded ? t('view.collapse') : (label ?? t('view.bioExpand'))}
      </Text>
    </Pressable>
  )
}

const LOGOS = {
  instagram: 'logo-instagram',
  youtube: 'logo-youtube',
  threads: 'logo-threads',
  facebook: 'logo-facebook',
  x: null,
} as const satisfies Record<LinkProvider, string | null>

/** The member's accounts on other sites. */
export function ProfileLinksRow({ links }: { links: readonly ProfileLink[] }) {
  const { t } = useTranslation('profile')
  if (!links.length) return null

  async function open({ provider, url }: ProfileLink) {
    try {
      if (!isSafeProfileLinkUrl(provider, url)) throw new Error('Not a profile page')
      await Linking.openURL(url)
    } catch {
      toast(t('links.openFailed'), 'error')
    }
  }
  return (
    <View className="flex-row flex-wrap gap-2">
      {links.map((link) => {
        const { provider, handle } = link
        const logo = LOGOS[provider]
        return (
          <Pressable
            key={provider}
            accessibilityRole="link"
            accessibilityLabel={t('links.open', {
              provider: t(`links.provider.${provider}`),
              handle,
            })}
            hitSlop={6}
            onPress={() => void open(link)}
            className="min-h-8 max-w-[48%] flex-row items-center gap-1.5 rounded-full bg-white/10 px-3 active:opacity-60"
          >
            {logo ? (
              <Icon name={logo} size={15} className="text-white" />
            ) : (
              <Text className="text-sm font-bold text-white">X</Text>
            )}
            <Text numberOfLines={1} className="shrink text-xs font-semibold text-white">
              {handle}
            </Text>
          </Pressable>
        )
      })}
    </View>
  )
}

const CATEGORIES_SHOWN = 5

/** The member's city and the categories that they collect. */
export function PlaceAndCategories({
  profile: { city, main_categories: categories },
}: {
  profile: MemberProfile
}) {
  const { t } = useTranslation('profile')
  const categoryLabel = useLiveText(labelOf)
  const placeLabel = useLiveText(countyLabel)
  const [isExpanded, setExpanded] = useState(false)
  if (!city && !categories.length) return null
  const shown = isExpanded ? categories : categories.slice(0, CATEGORIES_SHOWN)
  return (
    <View className="gap-1">
      <Text className="text-xs text-white/70">
        {city && <Text className="font-semibold text-white/90">{`${placeLabel(city)}  ·  `}</Text>}
        {shown.map(categoryLabel).join(t('view.listSep'))}
      </Text>
      {categories.length > CATEGORIES_SHOWN && (
        <MoreLink
          isExpanded={isExpanded}
          label={t('view.catsMore', { count: categories.length })}
          onPress={() => setExpanded(!isExpanded)}
        />
      )}
    </View>
  )
}

interface ProfileSetupGuideProps {
  userId: string
  onEdit: () => void
}

/** Invites members without an avatar to complete their profile. */
export function ProfileSetupGuide({ userId, onEdit }: ProfileSetupGuideProps) {
  const { t } = useTranslation('profile')
  const { isDismissed, dismiss } = useSetupGuide(userId)
  if (isDismissed) return null
  return (
    // Cancels the margins of `GuideCard`, because the profile sets its own gaps.
    <View className="-my-3">
      <GuideCard
        title={t('guidance.title')}
        close={{ label: t('guidance.dismiss'), onPress: dismiss }}
      >
        <View className="gap-4 px-4 pb-4">
          <Text className="text-sm text-muted">{t('guidance.body')}</Text>
          <Button icon="camera-outline" label={t('guidance.edit')} onPress={onEdit} />
        </View>
      </GuideCard>
    </View>
  )
}
