import { useTranslation } from 'react-i18next'
import { ScrollView, type StyleProp, type ViewStyle } from 'react-native'

import { EmptyState } from '@/components/core/EmptyState'
import { useContestColors } from '@/lib/contests/look'

interface ContestHubProps {
  /** Inside another screen, with narrower margins. */
  embedded?: boolean
  scrollStyle?: StyleProp<ViewStyle>
  contentStyle?: StyleProp<ViewStyle>
}

export function ContestHub({ embedded = false, scrollStyle, contentStyle }: ContestHubProps) {
  const { t } = useTranslation('contest')
  const { c } = useContestColors()
  const margins = embedded
    ? { paddingHorizontal: 12, paddingTop: 6 }
    : { paddingHorizontal: 18, paddingTop: 20 }
  return (
    <ScrollView
      style={[{ flex: 1, backgroundColor: c.bg }, scrollStyle]}
      contentContainerStyle={[margins, contentStyle]}
    >
      <EmptyState emoji="🏆" title={t('list.emptyActive')} hint={t('list.emptyActiveHint')} />
    </ScrollView>
  )
}
