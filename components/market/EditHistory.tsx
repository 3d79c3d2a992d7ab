import { useTranslation } from 'react-i18next'
import { Text, View } from 'react-native'

import { Card } from '@/components/core/Card'
import { stamp } from '@/lib/core/clock'
import { useLiveText } from '@/lib/core/texts/liveText'
import {
  fmtFieldValue,
  listingFieldLabel,
  useListingRevisions,
  type ListingRecord,
  type ListingRevision,
} from '@/lib/market/listings'

interface EditHistoryProps {
  listing: Pick<ListingRecord, 'id' | 'edited_at'>
  /** Set for guests, who have to sign in to see the history. */
  signIn?: () => void
}

/** What the seller changed since the listing was published. */
export function EditHistory({ listing: { id, edited_at }, signIn }: EditHistoryProps) {
  const { t } = useTranslation('listing', { keyPrefix: 'detail' })
  const { data: revisions } = useListingRevisions(id, edited_at)
  if (!edited_at) return null
  if (signIn) {
    return (
      <Card onPress={signIn}>
        <Text className="text-sm font-semibold text-accent">{t('guest.revisions')}</Text>
      </Card>
    )
  }
  if (!revisions?.length) return null
  return (
    <Card className="gap-3 p-4">
      <View className="gap-1">
        <Text accessibilityRole="header" className="text-base font-bold text-ink">
          {t('revisions.title', { count: revisions.length })}
        </Text>
        <Text className="text-xs text-muted">{t('revisions.note')}</Text>
      </View>
      {revisions.map((revision) => (
        <Revision key={revision.id} revision={revision} />
      ))}
    </Card>
  )
}

function Revision({ revision: { created_at, changes } }: { revision: ListingRevision }) {
  const { t } = useTranslation('listing', { keyPrefix: 'detail.revisions' })
  const nameOf = useLiveText(listingFieldLabel)
  const textOf = useLiveText(fmtFieldValue)
  return (
    <View className="gap-0.5 border-t border-line pt-3">
      <Text className="text-xs text-muted">{stamp(created_at, 'YYYY-MM-DD HH:mm')}</Text>
      {Object.entries(changes).map(([field, { before, after }]) => (
        <Text key={field} className="text-sm text-ink">
          <Text className="font-bold">{nameOf(field)}</Text>
          {t('valueLine', { before: textOf(field, before), after: textOf(field, after) })}
        </Text>
      ))}
    </View>
  )
}
