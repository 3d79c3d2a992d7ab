import { Trans, useTranslation } from 'react-i18next'
import { Text, View } from 'react-native'

import { Button } from '@/components/core/Button'
import { CentredText } from '@/components/core/CentredText'
import { TextField } from '@/components/core/TextField'
import { ntd } from '@/lib/core/texts/money'
import { TEXT_MAX, type GroupOrderRecord } from '@/lib/group-orders/orders'

const EMPHASIS = <Text className="text-accent font-display-medium" />

interface JoinedBarProps {
  count: number
  amount: number
  isCancelling: boolean
  onChange: () => void
  onCancel: () => void
}

/** For members who have joined: their total, and buttons to change or cancel it. */
export function JoinedBar({ count, amount, isCancelling, onChange, onCancel }: JoinedBarProps) {
  const { t } = useTranslation('groupbuy')
  return (
    <View className="gap-2.5">
      <CentredText className="text-sm text-ink">
        <Trans
          t={t}
          i18nKey="detail.bar.joined"
          count={count}
          values={{ amount: ntd(amount) }}
          components={{ qty: EMPHASIS, amt: EMPHASIS }}
        />
      </CentredText>
      <View className="flex-row flex-wrap justify-center gap-x-3">
        <Button className="grow" label={t('detail.bar.editQty')} onPress={onChange} />
        <Button
          variant="dangerGhost"
          label={t(isCancelling ? 'detail.cancel.pending' : 'detail.cancel.action')}
          disabled={isCancelling}
          onPress={onCancel}
        />
      </View>
      <ShippingNote />
    </View>
  )
}

interface JoinFormProps {
  order: GroupOrderRecord
  count: number
  amount: number
  note: string
  onNote: (note: string) => void
  isSending: boolean
  onJoin: () => void
}

/** For members who are choosing: a note to the organizer, and the button to join. */
export function JoinForm({ order, count, amount, note, onNote, isSending, onJoin }: JoinFormProps) {
  const { t } = useTranslation('groupbuy')
  // A button's label is plain text, so the markup around the amount is removed.
  const join = t('detail.bar.join', { count, amount: ntd(amount) }).replace(/<\/?amt>/g, '')
  return (
    <View className="gap-2.5">
      {order.restrict_untrusted && (
        <CentredText className="text-xs text-muted">{t('detail.bar.restrict')}</CentredText>
      )}
      <TextField
        placeholder={t('detail.bar.notePlaceholder')}
        value={note}
        onChangeText={onNote}
        maxLength={TEXT_MAX.joinNote}
        editable={!isSending}
      />
      <Button
        label={isSending ? t('detail.bar.sending') : count ? join : t('detail.bar.pickQty')}
        loading={isSending}
        disabled={!count}
        onPress={onJoin}
      />
      <ShippingNote />
    </View>
  )
}

function ShippingNote() {
  const { t } = useTranslation('groupbuy')
  return <CentredText className="text-2xs text-muted">{t('detail.bar.noShipping')}</CentredText>
}
